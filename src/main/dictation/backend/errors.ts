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

/** No speech session was to be had. */
export class AsrSessionError extends BackendRefusal {
  override readonly name = 'AsrSessionError'
}

/** A text was not polished. */
export class BackendPolishError extends BackendRefusal {
  override readonly name = 'BackendPolishError'
}
