/**
 * Requests to the helper that are answered by an event with the same id. Each promise resolves once: to the
 * answer, or to `none` when the request can't be sent, takes too long or is given up.
 */
export class PendingAnswers<Answer> {
  readonly #name: string
  readonly #none: Answer
  readonly #patience: number
  readonly #waiting = new Map<string, (answer: Answer) => void>()
  #count = 0

  constructor(name: string, none: Answer, patience: number) {
    this.#name = name
    this.#none = none
    this.#patience = patience
  }

  /** Sends a request by `send`, which returns whether it could be sent, and resolves to the answer. */
  ask(send: (requestId: string) => boolean): Promise<Answer> {
    this.#count += 1
    const requestId = `${this.#name}-${Date.now()}-${this.#count}`
    return new Promise(resolve => {
      const timer = setTimeout(() => this.answer(requestId, this.#none), this.#patience)
      this.#waiting.set(requestId, answer => {
        clearTimeout(timer)
        resolve(answer)
      })
      if (!send(requestId)) this.answer(requestId, this.#none)
    })
  }

  answer(requestId: string, answer: Answer): void {
    const settle = this.#waiting.get(requestId)
    this.#waiting.delete(requestId)
    settle?.(answer)
  }

  giveUp(): void {
    for (const requestId of this.#waiting.keys()) this.answer(requestId, this.#none)
  }
}
