import type { DictationSession } from '#shared/dictation/records'
import { isDeveloperSession } from '../base/developer-session'
import { mainState } from '../base/state'
import type { StopMoment } from './stopped-dictation'

/** The history has these already. */
const RECORDED_STATES: DictationSession['state'][] = ['idle-recovered', 'error']

/** Null when there is none, or none that the history still wants. */
export function interruptedDictation(): Pick<StopMoment, 'session' | 'spokenText'> | null {
  const { activeSession: session, activePartialText, heardBeforeStop, isCancelling } = mainState
  if (!session || session.selectionSource === 'note-editor' || isCancelling) return null
  if (RECORDED_STATES.includes(session.state) || isDeveloperSession(session.sessionId)) return null
  const isStopped = session.sessionId === heardBeforeStop?.sessionId
  return { session, spokenText: (isStopped ? heardBeforeStop.text : activePartialText) ?? '' }
}
