/**
 * Thrown by a command that can't be carried out. The server responds with `status`, and with the other fields
 * as JSON.
 */
export class RuntimeFailure extends Error {
  readonly code: string
  readonly category: string
  readonly details: Record<string, unknown>
  readonly status: number

  constructor(
    code: string,
    message: string,
    { category = 'generic', details = {}, status = 500 }: FailureOptions = {},
  ) {
    super(message)
    this.name = 'RuntimeFailure'
    this.code = code
    this.category = category
    this.details = details
    this.status = status
  }
}

export interface FailureOptions {
  category?: string
  details?: Record<string, unknown>
  status?: number
}
