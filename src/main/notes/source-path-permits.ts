import path from 'node:path'

const PERMIT_TTL_MS = 10 * 60 * 1000

/**
 * Permits for paths that a page may hand over, such as those of files that the user has picked in a dialog.
 * Each is valid once, within ten minutes. Without them, a page could read any file of the user.
 */
export class SourcePathPermits {
  readonly #issued = new Map<string, number>()
  readonly #now: () => number

  constructor(now = Date.now) {
    this.#now = now
  }

  /** Permits the paths, and returns them as absolute paths for the page. */
  issue(paths: string[]): string[] {
    const now = this.#now()
    for (const [issued, time] of this.#issued) if (isExpired(time, now)) this.#issued.delete(issued)
    const resolved = paths.map(each => path.resolve(each))
    for (const each of resolved) this.#issued.set(each, now)
    return resolved
  }

  /** Uses up the permit for a path. Returns `null` if there is none or it has expired. */
  claim(sourcePath: string): string | null {
    const resolved = path.resolve(sourcePath)
    const time = this.#issued.get(resolved)
    this.#issued.delete(resolved)
    return time === undefined || isExpired(time, this.#now()) ? null : resolved
  }
}

const isExpired = (time: number, now: number) => now - time > PERMIT_TTL_MS

export const sourcePathPermits = new SourcePathPermits()
