import type { SelectionReply } from '#shared/runtime/requests'
import type { Dictation } from '../../base/dictation'
import { liveSession, updateSession } from '../../base/running-session'

/**
 * If the user had selected text when the dictation started, the spoken words become an instruction for
 * changing that text. Returns whether they did.
 */
export function upgradeToEditSelection({ phase }: Dictation, selection: SelectionReply | null): boolean {
  if (!selection || selection.isEmpty || !selection.text.trim()) return false
  if (phase !== 'running' || liveSession()?.purpose !== 'dictation') return false
  updateSession({
    purpose: 'edit-selection',
    selectedText: selection.text,
    selectionSourceApp: selection.sourceApp,
    selectionFocusSnapshot: selection.focusSnapshot,
    selectionSource: 'external-app',
  })
  return true
}
