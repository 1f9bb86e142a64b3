// Downloaded versions of the application lie side by side, each in a folder of its name and with all that it runs on.
import { existsSync, readFileSync, renameSync, rmSync, writeFileSync } from 'node:fs'
import { mkdir, readdir, rename, rm } from 'node:fs/promises'
import path from 'node:path'
import { compareVersions } from '#shared/updates/compare-versions'
import type { Application } from '../contract'
import { flushFolder } from './flush-folder'

/** What a version is built for. */
export const THIS_SYSTEM = `${process.platform}-${process.arch}`

/** In the folder of each version: starts it, on its own Node. */
export const LAUNCHER = 'start'

const isVersion = (name: string) => /^\d+\.\d+\.\d+$/.test(name)

export class InstalledVersions {
  readonly #app: Pick<Application, 'folder' | 'version'>

  constructor(app: Pick<Application, 'folder' | 'version'>) {
    this.#app = app
  }

  get folder(): string {
    return path.join(this.#app.folder('user-data'), 'updates', THIS_SYSTEM)
  }

  /** Null when the running version is as new as any. */
  async newest({ olderThan }: { olderThan?: string } = {}): Promise<string | null> {
    const versions = (await this.#all()).filter(
      version => !olderThan || compareVersions(version, olderThan) < 0,
    )
    const newest = versions.sort(compareVersions).at(-1)
    return newest && compareVersions(newest, this.#app.version) > 0 ? newest : null
  }

  launcher(version: string): string {
    return path.join(this.folder, version, LAUNCHER)
  }

  /** An empty folder for a download, also where a process was killed in the middle of one. */
  async makeRoom(): Promise<string> {
    const folder = path.join(this.folder, 'download')
    await rm(folder, { recursive: true, force: true })
    await mkdir(folder, { recursive: true })
    return folder
  }

  /** The version appears as a whole or not at all. Only the running one stays beside it. */
  async add(version: string, archive: string): Promise<void> {
    const { extract } = await import('tar')
    const unpacked = path.join(path.dirname(archive), version)
    await mkdir(unpacked)
    await extract({ file: archive, cwd: unpacked, strict: true })
    await flushFolder(unpacked)
    await rename(unpacked, path.join(this.folder, version))
    const others = (await readdir(this.folder)).filter(name => ![version, this.#app.version].includes(name))
    await this.#remove(others)
  }

  /** A package manager may have brought a newer one: then those that were downloaded would never run again. */
  async removeOutdated(): Promise<void> {
    const versions = await this.#all()
    // The one that runs lies here, too, and another stands in for it if it fails.
    if (versions.includes(this.#app.version)) return
    await this.#remove(versions.filter(version => compareVersions(version, this.#app.version) < 0))
  }

  /** Its next start may do better, as when the browser was just being updated. One that fails again is taken away. */
  noteFailure(version: string): void {
    if (this.hasFailed(version)) {
      const place = path.join(this.folder, version)
      // No start finds half of it.
      const removed = `${place}-failed`
      renameSync(place, removed)
      rm(removed, { recursive: true }).catch(() => {})
    }
    writeFileSync(this.#failure, version)
  }

  hasFailed(version: string): boolean {
    return existsSync(this.#failure) && readFileSync(this.#failure, 'utf8') === version
  }

  noteSuccess(): void {
    if (this.hasFailed(this.#app.version)) rmSync(this.#failure)
  }

  async #all(): Promise<string[]> {
    return (await readdir(this.folder).catch(() => [])).filter(isVersion)
  }

  async #remove(names: string[]): Promise<void> {
    await Promise.all(names.map(name => rm(path.join(this.folder, name), { recursive: true, force: true })))
  }

  /** Names the version that was started in vain last. */
  get #failure(): string {
    return path.join(this.folder, 'failed-version')
  }
}
