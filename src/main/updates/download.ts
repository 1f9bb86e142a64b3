import type { Update } from '#desktop/contract'
import { describeFailure } from '#shared/errors/describe-failure'
import { logUpdate } from './update-log'

/** A download that receives nothing for this long is cancelled. */
const IDLE_LIMIT_MS = 45_000

export type DownloadResult = 'done' | 'stalled' | 'stopped'

/**
 * One attempt to download an update. Each attempt has a signal and reports of its own, so that cancelling it
 * can't affect the next one.
 */
export class Download {
  readonly #cancel = new AbortController()
  readonly #update: Update
  readonly #report: (percent: number) => void

  constructor(update: Update, report: (percent: number) => void) {
    this.#update = update
    this.#report = report
  }

  /** Resolves to how the attempt ended. Rejects when it failed without having been cancelled. */
  async run(): Promise<DownloadResult> {
    const { signal } = this.#cancel
    const idle = setTimeout(() => this.#end('stalled'), IDLE_LIMIT_MS)
    try {
      await this.#update.download({
        signal,
        onProgress: percent => {
          if (signal.aborted) return
          if (percent < 100) idle.refresh()
          // The download is complete. Unpacking may take longer than the limit, so the timer is stopped.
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
