/** A request that ends in an error answer; whoever notices the reason throws it. */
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
