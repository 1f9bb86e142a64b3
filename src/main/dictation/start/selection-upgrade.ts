import { isSessionTokenCurrent } from '../../base/session-lifecycle'
import { mainState } from '../../base/state'
import type { SelectionReply } from '../../runtime/commands'

/** Text was selected when the user began to speak: the words say what to make of it. */
export function upgradeToEditSelection(
  sessionId: string,
  selection: SelectionReply | null,
  token: number,
): boolean {
  if (!selection || selection.isEmpty || !selection.text.trim() || !isSessionTokenCurrent(token)) return false
  const { activeSession } = mainState
  if (activeSession?.sessionId !== sessionId || activeSession.purpose !== 'dictation') return false
  if (activeSession.state !== 'starting' && activeSession.state !== 'recording') return false
  mainState.activeSession = {
    ...activeSession,
    purpose: 'edit-selection',
    selectedText: selection.text,
    selectionSourceApp: selection.sourceApp,
    selectionFocusSnapshot: selection.focusSnapshot,
    selectionSource: 'external-app',
  }
  return true
}
