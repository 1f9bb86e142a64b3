import { watch } from 'node:fs'
import { readFile } from 'node:fs/promises'
import path from 'node:path'
import type { Application, Unsubscribe } from '../contract'

/** The files of the running version, which a package manager replaces without asking. */
export class RunningProgram {
  readonly #app: Pick<Application, 'version'>
  readonly #folder: string

  constructor(app: Pick<Application, 'version'>, folder: string) {
    this.#app = app
    this.#folder = folder
  }

  /** The version that lies in its place now. Null while it is still the same, and when it was removed. */
  async replacement(): Promise<string | null> {
    try {
      const { version } = JSON.parse(await readFile(path.join(this.#folder, 'package.json'), 'utf8'))
      return version === this.#app.version ? null : version
    } catch {
      return null
    }
  }

  onReplaced(listener: (version: string) => void): Unsubscribe {
    const look = async () => {
      const version = await this.replacement()
      if (version) listener(version)
    }
    try {
      const watcher = watch(this.#folder, { persistent: false }, look).on('error', () => {})
      return () => watcher.close()
    } catch {
      // Other programs use up all that the system can watch.
      return () => {}
    }
  }
}
