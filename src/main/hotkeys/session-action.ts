import type { SessionAction } from '#shared/dictation/records'
import { broadcastSessionSnapshot } from '../base/host'
import { updatePendingHudSession } from '../base/pending-session'
import { mainState } from '../base/state'

/** What is to become of the text of the running dictation. */
export function setSessionAction(action: SessionAction): void {
  const { activeSession, pendingHudSession } = mainState
  const session = activeSession ?? pendingHudSession
  if (!session || session.action === action) return
  if (activeSession) mainState.activeSession = { ...activeSession, action }
  else updatePendingHudSession({ action })
  broadcastSessionSnapshot({ skipSideEffects: true })
}
