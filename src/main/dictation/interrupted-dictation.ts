import { isDeveloperSession } from '../base/developer-session'
import { liveSession } from '../base/session-lifecycle'
import { mainState } from '../base/state'
import type { StopMoment } from './stopped-dictation'

/** Null when there is none, or none that the history still wants. It has those that have ended. */
export function interruptedDictation(): Pick<StopMoment, 'session' | 'spokenText'> | null {
  const { activePartialText, heardBeforeStop, cancelling } = mainState
  const session = liveSession()
  if (!session || cancelling === 'gives-up' || isDeveloperSession(session.sessionId)) return null
  const isStopped = session.sessionId === heardBeforeStop?.sessionId
  return { session, spokenText: (isStopped ? heardBeforeStop.text : activePartialText) ?? '' }
}
