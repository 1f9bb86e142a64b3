export type LocalWebToolErrorCode =
  'bad_url' | 'blocked_address' | 'dns_failed' | 'network' | 'http_error' | 'unsupported_content'

/** Why a page couldn't be fetched from this computer. */
export class LocalWebToolError extends Error {
  override readonly name = 'LocalWebToolError'
  readonly code: LocalWebToolErrorCode

  constructor(code: LocalWebToolErrorCode, message: string) {
    super(message)
    this.code = code
  }
}
