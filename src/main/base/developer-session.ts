import type { SessionAction } from '#shared/dictation/records'
import { mainState } from './state'

const PREFIX = 'dev-'

/** For a session that the developer tools show: nobody speaks in it. */
export function developerSessionId(kind: 'inject' | 'hud'): string {
  return `${PREFIX}${kind}-${Date.now()}`
}

export function isDeveloperSession(sessionId: string): boolean {
  return sessionId.startsWith(PREFIX)
}

/** A dictation takes its place, and has the action that it gives. */
export function clearShownSession(): SessionAction | undefined {
  const { activeSession } = mainState
  if (!activeSession || !isDeveloperSession(activeSession.sessionId)) return undefined
  mainState.activeSession = null
  mainState.activePartialText = null
  mainState.activePartialRawText = null
  return activeSession.action
}
