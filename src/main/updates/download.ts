import type { Update } from '#desktop/contract'
import { describeFailure } from '#shared/errors/describe-failure'
import { logUpdate } from './update-log'

/** Longer without a single byte, and a download is given up. */
const IDLE_LIMIT_MS = 45_000

export type DownloadResult = 'done' | 'stalled' | 'stopped'

/** One attempt. What it was cancelled for can't reach the next one: each has its own signal and its own reports. */
export class Download {
  readonly #cancel = new AbortController()
  readonly #update: Update
  readonly #report: (percent: number) => void

  constructor(update: Update, report: (percent: number) => void) {
    this.#update = update
    this.#report = report
  }

  /** Rejects with the failure of a download that nobody cancelled. */
  async run(): Promise<DownloadResult> {
    const { signal } = this.#cancel
    const idle = setTimeout(() => this.#end('stalled'), IDLE_LIMIT_MS)
    try {
      await this.#update.download({
        signal,
        onProgress: percent => {
          if (signal.aborted) return
          if (percent < 100) idle.refresh()
          // Unpacking takes its time.
          else clearTimeout(idle)
          this.#report(percent)
        },
      })
      return 'done'
    } catch (error) {
      if (!signal.aborted) throw error
      logUpdate('info', `ignoring error from the cancelled download: ${describeFailure(error)}`)
      return signal.reason
    } finally {
      clearTimeout(idle)
    }
  }

  stop(): void {
    this.#end('stopped')
  }

  #end(reason: DownloadResult): void {
    this.#cancel.abort(reason)
  }
}
