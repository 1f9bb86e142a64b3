const SPACING_MS = 5000
const PATIENCE_MS = 15_000
const PATIENCE_FOR_NEXT_DOCUMENT_MS = 60_000

/** Asks a page again and again whether it still answers: a site is sent nothing else whose answer could fail to come. */
export class Pulse {
  readonly #page: { ask(): Promise<unknown>; onSilent(): void; onAnswer(): void }
  #timer: NodeJS.Timeout | undefined
  /** Answers to the questions before don't count any more. */
  #round = 0
  #isBeating = false
  #isSilent = false

  constructor(page: { ask(): Promise<unknown>; onSilent(): void; onAnswer(): void }) {
    this.#page = page
  }

  get isSilent(): boolean {
    return this.#isSilent
  }

  start(): void {
    if (this.#isBeating) return
    this.#isBeating = true
    this.#beat()
  }

  stop(): void {
    this.#isBeating = false
    this.#isSilent = false
    this.#round++
    clearTimeout(this.#timer)
  }

  /** While the page waits for its next document the browser asks it nothing: a slow site is not a page that hangs. */
  awaitDocument(): void {
    if (this.#isSilent) return
    clearTimeout(this.#timer)
    this.#isBeating = true
    this.#beat(PATIENCE_FOR_NEXT_DOCUMENT_MS)
  }

  #beat(patience = PATIENCE_MS): void {
    const round = ++this.#round
    this.#timer = setTimeout(() => {
      this.#isSilent = true
      this.#page.onSilent()
    }, patience).unref()
    const settle = () => {
      if (round !== this.#round) return
      clearTimeout(this.#timer)
      if (this.#isSilent) this.#page.onAnswer()
      this.#isSilent = false
      this.#timer = setTimeout(() => this.#beat(), SPACING_MS).unref()
    }
    // A document that goes while it is asked has moved on: it isn't silent.
    this.#page.ask().then(settle, settle)
  }
}
