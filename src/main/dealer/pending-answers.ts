/**
 * Questions that are answered by an event with their id. Each ends once: with its answer, or with `none` when its time
 * is over or nobody is there to answer.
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

  /** `send` tells whether the question went out. */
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
