import { readFileSync, watch } from 'node:fs'
import path from 'node:path'
import type { Unsubscribe } from '../contract'

/** A package manager writes for a moment. */
const SETTLED_MS = 500

/** The files of the installed version, which a package manager replaces or removes without asking. */
export class RunningProgram {
  readonly #folder: string
  readonly #version: string | null

  constructor(folder: string) {
    this.#folder = folder
    this.#version = this.#installedVersion()
  }

  /** Whether another version lies there than at the start. */
  get isReplaced(): boolean {
    return ![this.#version, null].includes(this.#installedVersion())
  }

  /** Told of the version that lies there now; of null when there is none any more. */
  onReplaced(listener: (version: string | null) => void): Unsubscribe {
    let settled: NodeJS.Timeout | undefined
    const look = () => {
      const version = this.#installedVersion()
      if (version !== this.#version) listener(version)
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
