const SPACING_MS = 5000
const PATIENCE_MS = 15_000
const PATIENCE_FOR_NEXT_DOCUMENT_MS = 60_000

/**
 * Asks the page of a view regularly whether it still answers. The application sends outside sites nothing
 * else, so that it wouldn't notice otherwise that a page hangs.
 */
export class Pulse {
  readonly #page: { ask(): Promise<unknown>; onSilent(): void; onAnswer(): void }
  #timer: NodeJS.Timeout | undefined
  /** Goes up with each question to the page, and at `stop`: answers to earlier questions are ignored. */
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

  /**
   * Called when the page starts to load another document. Until that arrives, the browser doesn't pass
   * questions on, so the page gets more time: a slow site is not a page that hangs.
   */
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
    // Asking also fails when the page has moved on to another document, which means that it responds.
    this.#page.ask().then(settle, settle)
  }
}
