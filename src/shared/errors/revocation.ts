/** Answers of the back end that end the signed-in state. Asking again with a new token is useless. */
export const REVOCATION_CODES: readonly string[] = ['device_revoked', 'refresh_revoked', 'session_expired']

export function isRevocationCode(code: unknown): boolean {
  return typeof code === 'string' && REVOCATION_CODES.includes(code.trim())
}
