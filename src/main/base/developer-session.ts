import type { SessionAction } from '#shared/dictation/records'
import { broadcastSessionSnapshot } from './host'
import { runningDictation } from './running-session'
import { mainState } from './state'

/** For a session that the developer tools show: nobody speaks in it. */
export function developerSessionId(kind: 'inject' | 'hud'): string {
  return `dev-${kind}-${Date.now()}`
}

/** A dictation takes its place, and has the action that it gives. */
export function clearShownSession(): SessionAction | undefined {
  const { activeSession } = mainState
  if (!activeSession || runningDictation()) return undefined
  Object.assign(mainState, { activeSession: null, activePartialText: null, activePartialRawText: null })
  broadcastSessionSnapshot()
  return activeSession.action
}
