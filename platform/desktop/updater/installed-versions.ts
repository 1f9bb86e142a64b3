// Downloaded versions of the application lie side by side, each in a folder of its name and with all that it runs on.
import { writeFileSync } from 'node:fs'
import { mkdir, mkdtemp, readdir, readFile, rename, rm } from 'node:fs/promises'
import path from 'node:path'
import { compareVersions } from '#shared/updates/compare-versions'
import type { Application } from '../contract'

/** What a version is built for. */
export const THIS_SYSTEM = `${process.platform}-${process.arch}`

/** In the folder of each version: starts it, on its own Node. */
export const LAUNCHER = 'start'

/** Names the version that could not run on this computer. */
const FAILURE = 'failed-version'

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
    const versions = (await readdir(this.folder).catch(() => []))
      .filter(isVersion)
      .filter(version => !olderThan || compareVersions(version, olderThan) < 0)
    const newest = versions.sort(compareVersions).at(-1)
    return newest && compareVersions(newest, this.#app.version) > 0 ? newest : null
  }

  launcher(version: string): string {
    return path.join(this.folder, version, LAUNCHER)
  }

  /** An empty folder for a download. */
  async makeRoom(): Promise<string> {
    await mkdir(this.folder, { recursive: true })
    return mkdtemp(path.join(this.folder, 'download-'))
  }

  /** The version appears as a whole or not at all. Only the running one stays beside it. */
  async add(version: string, archive: string): Promise<void> {
    const { extract } = await import('tar')
    const unpacked = path.join(path.dirname(archive), version)
    await mkdir(unpacked)
    await extract({ file: archive, cwd: unpacked, strict: true })
    await rename(unpacked, path.join(this.folder, version))
    const others = (await readdir(this.folder)).filter(name => ![version, this.#app.version].includes(name))
    await Promise.all(others.map(name => this.#remove(name)))
  }

  /** Takes it away, and remembers that it can't run here. */
  async giveUp(version: string): Promise<void> {
    // At once: the feed may have been asked already.
    writeFileSync(path.join(this.folder, FAILURE), version)
    await this.#remove(version)
  }

  async hasFailed(version: string): Promise<boolean> {
    return (await readFile(path.join(this.folder, FAILURE), 'utf8').catch(() => '')) === version
  }

  #remove(name: string): Promise<void> {
    return rm(path.join(this.folder, name), { recursive: true, force: true })
  }
}
