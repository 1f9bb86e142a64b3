// Reads claims from the back end's tokens. The signature isn't checked, since the claims only serve to tell
// one session from another.

export function readJwtClaim(token: string, name: string): string | null {
  const parts = token.split('.')
  if (parts.length !== 3) return null
  try {
    const claim = JSON.parse(Buffer.from(parts[1]!, 'base64url').toString())?.[name]
    return typeof claim === 'string' && claim ? claim : null
  } catch {
    return null
  }
}

/** The back end's own id of the speech session that a token opens. */
export function readSessionIdClaim(token: string): string | null {
  return readJwtClaim(token, 'session_id')
}
