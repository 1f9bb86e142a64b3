/** Error codes by which the back end ends a sign-in. A retry with a new access token is useless then. */
export const REVOCATION_CODES: readonly string[] = ['device_revoked', 'refresh_revoked', 'session_expired']

export function isRevocationCode(code: unknown): boolean {
  return typeof code === 'string' && REVOCATION_CODES.includes(code.trim())
}
