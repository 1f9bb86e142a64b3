import { mainState } from './state'

const PREFIX = 'dev-'

/** For a session that the developer tools show: nobody speaks in it. */
export function developerSessionId(kind: 'inject' | 'hud'): string {
  return `${PREFIX}${kind}-${Date.now()}`
}

export function isDeveloperSession(sessionId: string): boolean {
  return sessionId.startsWith(PREFIX)
}

/** A dictation takes its place. */
export function clearShownSession(): void {
  const { activeSession } = mainState
  if (!activeSession || !isDeveloperSession(activeSession.sessionId)) return
  mainState.activeSession = null
  mainState.activePartialText = null
  mainState.activePartialRawText = null
}
