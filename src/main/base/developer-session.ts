const PREFIX = 'dev-'

/** For a session that the developer tools show: nobody speaks in it. */
export function developerSessionId(kind: 'inject' | 'hud'): string {
  return `${PREFIX}${kind}-${Date.now()}`
}

export function isDeveloperSession(sessionId: string): boolean {
  return sessionId.startsWith(PREFIX)
}
