import { appendFile, mkdir } from 'node:fs/promises'
import path from 'node:path'
import { rotateLogFile } from './rotating-file'

const MOST_QUEUED_LINES = 2_000

export const logFileIn = (logsFolder: string) => path.join(logsFolder, 'runtime.log')

/** Appends lines to `runtime.log` in the background. Callers never wait, and a failed write never throws. */
export class RuntimeLogWriter {
  private readonly file: string
  private queued: string[] = []
  private draining: Promise<void> | null = null

  constructor(logsFolder: string) {
    this.file = logFileIn(logsFolder)
  }

  append(line: string): void {
    if (this.queued.length >= MOST_QUEUED_LINES) this.queued.shift()
    this.queued.push(`${new Date().toISOString()} ${line}\n`)
    this.draining ??= this.drain().finally(() => {
      this.draining = null
    })
  }

  async flush(): Promise<void> {
    while (this.draining) await this.draining
  }

  private async drain(): Promise<void> {
    while (this.queued.length > 0) {
      const text = this.queued.join('')
      this.queued = []
      try {
        await mkdir(path.dirname(this.file), { recursive: true })
        rotateLogFile(this.file)
        await appendFile(this.file, text)
      } catch {
        // Ignore the error: a log that can't be written must not disturb anything else.
      }
    }
  }
}
