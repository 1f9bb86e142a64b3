import { readFileSync, watch } from 'node:fs'
import path from 'node:path'
import { compareVersions } from '#shared/updates/compare-versions'
import type { Unsubscribe } from '../contract'

/** A package manager writes for a moment. */
const SETTLED_MS = 500

/** The files of the installed version, which a package manager replaces or removes without asking. */
export class RunningProgram {
  readonly #folder: string
  readonly #version: string | null
  readonly #running: string

  /** What runs may be a newer version, which lies elsewhere. */
  constructor(folder: string, running: string) {
    this.#folder = folder
    this.#version = this.#installedVersion()
    this.#running = running
  }

  /** Whether a new start brings another version from there. */
  get isReplaced(): boolean {
    const version = this.#installedVersion()
    if (!version || version === this.#version) return false
    return this.#version === this.#running || compareVersions(version, this.#running) > 0
  }

  /** Told of the version that lies there now; of null when there is none any more. */
  onReplaced(listener: (version: string | null) => void): Unsubscribe {
    let settled: NodeJS.Timeout | undefined
    const look = () => {
      const version = this.#installedVersion()
      if (this.isReplaced || (this.#version && !version)) listener(version)
    }
    try {
      const watcher = watch(this.#folder, { persistent: false }, () => {
        clearTimeout(settled)
        settled = setTimeout(look, SETTLED_MS)
      }).on('error', () => {})
      return () => {
        clearTimeout(settled)
        watcher.close()
      }
    } catch {
      // Other programs use up all that the system can watch.
      return () => {}
    }
  }

  #installedVersion(): string | null {
    try {
      return JSON.parse(readFileSync(path.join(this.#folder, 'package.json'), 'utf8')).version
    } catch {
      return null
    }
  }
}
