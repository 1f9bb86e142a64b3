// The current dictation, and its session as pages see it. Until the microphone is open, a pending session
// stands in for the real one.
import type { DictationSession, SessionState } from '#shared/dictation/records'
import type { Dictation } from './dictation'
import { mainState } from './state'

const ENDED_STATES: readonly SessionState[] = ['idle-recovered', 'error']

/** Returns the current dictation; `null` when there is none or the latest one has ended. */
export function runningDictation(): Dictation | null {
  const { dictation } = mainState
  return dictation?.phase === 'over' ? null : dictation
}

export function runningSession(): DictationSession | null {
  return mainState.activeSession ?? mainState.pendingHudSession
}

/**
 * Returns the active session. `null` also when that one only shows how its dictation has ended: the next
 * dictation can begin then.
 */
export function liveSession(): DictationSession | null {
  const { activeSession } = mainState
  return activeSession && ENDED_STATES.includes(activeSession.state) ? null : activeSession
}

/**
 * Changes the current session by creating a new record, since the last snapshot still refers to the old one.
 */
export function updateSession(changes: Partial<DictationSession>): void {
  const { activeSession, pendingHudSession } = mainState
  if (activeSession) mainState.activeSession = { ...activeSession, ...changes }
  else if (pendingHudSession) mainState.pendingHudSession = { ...pendingHudSession, ...changes }
}
