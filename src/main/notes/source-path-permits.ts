import path from 'node:path'

const PERMIT_TTL_MS = 10 * 60 * 1000

/** What the user picked in a dialog, a page may hand over as a path: soon, and once. Other paths it can't name. */
export class SourcePathPermits {
  readonly #issued = new Map<string, number>()
  readonly #now: () => number

  constructor(now = Date.now) {
    this.#now = now
  }

  /** Gives the paths as a page has to name them. */
  issue(paths: string[]): string[] {
    const now = this.#now()
    for (const [issued, time] of this.#issued) if (isExpired(time, now)) this.#issued.delete(issued)
    const resolved = paths.map(each => path.resolve(each))
    for (const each of resolved) this.#issued.set(each, now)
    return resolved
  }

  /** Null for a path that is not permitted, or no longer. */
  claim(sourcePath: string): string | null {
    const resolved = path.resolve(sourcePath)
    const time = this.#issued.get(resolved)
    this.#issued.delete(resolved)
    return time === undefined || isExpired(time, this.#now()) ? null : resolved
  }
}

const isExpired = (time: number, now: number) => now - time > PERMIT_TTL_MS

export const sourcePathPermits = new SourcePathPermits()
