import type { DictationSession } from '#shared/dictation/records'
import type { PhonePhaseReport } from '../base/phone-microphone'
import { mainState } from '../base/state'
import type { DictationServices } from './collaborators'

/** Pages may still be reading the old record, so a new one takes its place. */
export function updateActiveSession(changes: Partial<DictationSession>): void {
  const { activeSession } = mainState
  if (activeSession) mainState.activeSession = { ...activeSession, ...changes }
}

/** The phone that recorded it hears how it went. */
export function endSession(
  { phoneMic }: Pick<DictationServices, 'phoneMic'>,
  { sessionId }: Pick<DictationSession, 'sessionId'>,
  report: PhonePhaseReport,
): void {
  phoneMic.reportSessionOutcome(sessionId, report)
  clearActiveSession()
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
