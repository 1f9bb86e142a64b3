// The dictation under way, and its session as the pages see it. The pending one gives way when the microphone is open.
import type { DictationSession, SessionState } from '#shared/dictation/records'
import type { Dictation } from './dictation'
import { mainState } from './state'

const ENDED_STATES: readonly SessionState[] = ['idle-recovered', 'error']

/** Null when the latest is over. */
export function runningDictation(): Dictation | null {
  const { dictation } = mainState
  return dictation?.phase === 'over' ? null : dictation
}

export function runningSession(): DictationSession | null {
  return mainState.activeSession ?? mainState.pendingHudSession
}

/** Null also when the last one only shows how it has ended: then the next can begin. */
export function liveSession(): DictationSession | null {
  const { activeSession } = mainState
  return activeSession && ENDED_STATES.includes(activeSession.state) ? null : activeSession
}

/** Pages may still be reading the old record, so a new one takes its place. */
export function updateSession(changes: Partial<DictationSession>): void {
  const { activeSession, pendingHudSession } = mainState
  if (activeSession) mainState.activeSession = { ...activeSession, ...changes }
  else if (pendingHudSession) mainState.pendingHudSession = { ...pendingHudSession, ...changes }
}
