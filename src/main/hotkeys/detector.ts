/** A key that is pressed at least this long counts as held, not as clicked. */
export const CLICK_HOLD_THRESHOLD_MS = 300

export type ReleaseResult = 'click' | 'hold' | 'not-pressed' | 'invalid-duration'

/**
 * Tells clicks from holds. A hold is normally reported while the key is still down, so that its hint comes in
 * time; a click goes by the duration measured at the keyboard, which a busy main process cannot stretch.
 */
export class ClickHoldDetector {
  readonly #onClick: () => void
  readonly #onHold: () => void
  #pressed = false
  #held = false
  #timer: NodeJS.Timeout | undefined

  constructor(onClick: () => void, onHold: () => void) {
    this.#onClick = onClick
    this.#onHold = onHold
  }

  /** Called when the key is pressed. Returns false when it is already down. */
  press(): boolean {
    if (this.#pressed) return false
    this.#pressed = true
    this.#timer = setTimeout(() => {
      this.#held = true
      this.#onHold()
    }, CLICK_HOLD_THRESHOLD_MS)
    return true
  }

  release(durationMs: number): ReleaseResult {
    if (!this.#pressed) return 'not-pressed'
    const isHoldReported = this.#held
    this.cancel()
    if (!Number.isFinite(durationMs) || durationMs < 0) return 'invalid-duration'
    if (durationMs < CLICK_HOLD_THRESHOLD_MS) {
      this.#onClick()
      return 'click'
    }
    if (!isHoldReported) this.#onHold()
    return 'hold'
  }

  cancel(): void {
    clearTimeout(this.#timer)
    this.#pressed = false
    this.#held = false
  }
}
