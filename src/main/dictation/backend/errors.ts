import type { BackendError } from '#shared/errors/envelope'

/** The back end refused a request. */
abstract class BackendRefusal extends Error implements BackendError {
  readonly code: string
  readonly httpStatus: number
  readonly category?: string
  readonly details?: unknown
  readonly requestId?: string

  constructor({ code, message, httpStatus, category, details, requestId }: BackendError) {
    super(message)
    this.code = code
    this.httpStatus = httpStatus
    this.category = category
    this.details = details
    this.requestId = requestId
  }
}

/** The back end refused to create a speech session, or no user is signed in. */
export class AsrSessionError extends BackendRefusal {
  override readonly name = 'AsrSessionError'
}

/** The back end refused to polish a text, or stopped before the text was complete. */
export class BackendPolishError extends BackendRefusal {
  override readonly name = 'BackendPolishError'
}
