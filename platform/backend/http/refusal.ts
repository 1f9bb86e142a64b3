/** Thrown anywhere in the handling of a request to answer it with an error status and code. */
export class Refusal extends Error {
  constructor(
    readonly status: number,
    readonly code: string,
    message: string,
    readonly details?: unknown,
  ) {
    super(message)
  }

  get body() {
    return { error: { code: this.code, message: this.message, details: this.details } }
  }
}
