/** The application's error codes for failed loads, by the names that the browser gives them. */
const CODES: Record<string, number> = {
  'net::ERR_FAILED': -2,
  'net::ERR_ABORTED': -3,
  'net::ERR_FILE_NOT_FOUND': -6,
  'net::ERR_TIMED_OUT': -7,
  'net::ERR_ACCESS_DENIED': -10,
  'net::ERR_BLOCKED_BY_CLIENT': -20,
  'net::ERR_CONNECTION_CLOSED': -100,
  'net::ERR_CONNECTION_RESET': -101,
  'net::ERR_CONNECTION_REFUSED': -102,
  'net::ERR_CONNECTION_FAILED': -104,
  'net::ERR_NAME_NOT_RESOLVED': -105,
  'net::ERR_INTERNET_DISCONNECTED': -106,
  'net::ERR_ADDRESS_UNREACHABLE': -109,
}

export class LoadFailure extends Error {
  readonly code: number
  readonly description: string
  readonly url: string

  constructor(description: string, url: string) {
    const code = CODES[description] ?? -2
    super(`${description} (${code}) loading '${url}'`)
    this.name = 'LoadFailure'
    this.code = code
    this.description = description.replace(/^net::/, '')
    this.url = url
  }
}
