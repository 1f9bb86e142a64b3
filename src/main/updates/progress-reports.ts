const INTERVAL_MS = 200

/** Rounds to whole percents from 0 to 100. Any progress at all gives at least 1. */
export function clampProgressPercent(percent: number): number {
  return percent > 0 ? Math.min(100, Math.max(1, Math.round(percent))) : 0
}

/** Passes on the progress of a download a few times a second, and its end at once. */
export class ProgressReports {
  readonly #report: (percent: number) => void
  #reported = 0
  #reportedAt = Number.NEGATIVE_INFINITY
  #latest = 0
  #timer: NodeJS.Timeout | null = null

  constructor(report: (percent: number) => void) {
    this.#report = report
  }

  add(percent: number): void {
    this.#latest = clampProgressPercent(percent)
    const wait = this.#reportedAt + INTERVAL_MS - performance.now()
    if (this.#latest === 100 || wait <= 0) this.#send()
    else this.#timer ??= setTimeout(() => this.#send(), wait)
  }

  /** Drops a progress report that is being held back. The next download starts at 0. */
  reset(): void {
    clearTimeout(this.#timer ?? undefined)
    this.#timer = null
    this.#reported = 0
    this.#reportedAt = Number.NEGATIVE_INFINITY
  }

  #send(): void {
    clearTimeout(this.#timer ?? undefined)
    this.#timer = null
    if (this.#latest === this.#reported) return
    this.#reported = this.#latest
    this.#reportedAt = performance.now()
    this.#report(this.#latest)
  }
}
