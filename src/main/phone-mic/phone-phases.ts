// Maps the state of a dictation to the phase that a phone or watch shows.
import type { DictationSession } from '#shared/dictation/records'
import type { PhonePhaseReport } from '../base/phone-microphone'

const REPORTS: Record<DictationSession['state'], PhonePhaseReport | null> = {
  idle: null,
  starting: { phase: 'recording' },
  recording: { phase: 'recording' },
  transcribing: { phase: 'transcribing' },
  correcting: { phase: 'correcting' },
  inserting: { phase: 'inserting' },
  done: { phase: 'done' },
  cancelled: { phase: 'cancelled' },
  error: { phase: 'error' },
  empty: { phase: 'error', code: 'empty' },
  'idle-recovered': { phase: 'error', code: 'interrupted' },
}

export function phoneSessionPhase(state: DictationSession['state']): PhonePhaseReport | null {
  return REPORTS[state]
}

/** Whether the dictation has ended for the device, which then sends no more sound. */
export function isTerminalPhonePhase(phase: PhonePhaseReport['phase']): boolean {
  return phase === 'done' || phase === 'cancelled' || phase === 'error'
}
