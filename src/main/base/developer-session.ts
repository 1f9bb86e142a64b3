import type { SessionAction } from '#shared/dictation/records'
import { broadcastSessionSnapshot } from './host'
import { runningDictation } from './running-session'
import { mainState } from './state'

/** Creates the id of a fake session that the developer tools show without anybody dictating. */
export function developerSessionId(kind: 'inject' | 'hud'): string {
  return `dev-${kind}-${Date.now()}`
}

/**
 * Removes the fake session that the developer tools show, if there is one. Returns its action, for the real
 * dictation that replaces it.
 */
export function clearShownSession(): SessionAction | undefined {
  const { activeSession } = mainState
  if (!activeSession || runningDictation()) return undefined
  Object.assign(mainState, { activeSession: null, activePartialText: null, activePartialRawText: null })
  broadcastSessionSnapshot()
  return activeSession.action
}
