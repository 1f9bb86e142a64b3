import type { DictationSession } from '#shared/dictation/records'
import { mainState } from '../base/state'

/** Pages may still be reading the old record, so a new one takes its place. */
export function updateActiveSession(changes: Partial<DictationSession>): void {
  const { activeSession } = mainState
  if (activeSession) mainState.activeSession = { ...activeSession, ...changes }
}

/** The next dictation can begin. The caller broadcasts. */
export function clearActiveSession(): void {
  mainState.activeSession = null
  clearPartialTexts()
}

export function clearPartialTexts(): void {
  mainState.activePartialText = null
  mainState.activePartialRawText = null
}
