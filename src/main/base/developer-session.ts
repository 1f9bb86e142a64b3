import { broadcastSessionSnapshot } from './host'
import { runningDictation } from './running-session'
import { mainState } from './state'

/** For a session that the developer tools show: nobody speaks in it. */
export function developerSessionId(kind: 'inject' | 'hud'): string {
  return `dev-${kind}-${Date.now()}`
}

/** A dictation takes its place. */
export function clearShownSession(): void {
  if (!mainState.activeSession || runningDictation()) return
  Object.assign(mainState, { activeSession: null, activePartialText: null, activePartialRawText: null })
  broadcastSessionSnapshot()
}
