// Downloaded versions of the application lie side by side, each in a folder of its name. The program that the user
// starts looks here first and hands over to the newest.
import { mkdir, mkdtemp, readdir, readFile, rename, rm } from 'node:fs/promises'
import path from 'node:path'
import { pathToFileURL } from 'node:url'
import { compareVersions } from '#shared/updates/compare-versions'
import type { Application } from '../contract'
import { flushFolder } from './flush-folder'

/** Native packages are made for one system, one processor and one binary interface of Node. */
export const THIS_SYSTEM = `${process.platform}-${process.arch}-${process.versions.modules}`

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
  async newest(): Promise<string | null> {
    const versions = (await readdir(this.folder).catch(() => [])).filter(isVersion)
    const newest = versions.sort(compareVersions).at(-1)
    return newest && compareVersions(newest, this.#app.version) > 0 ? newest : null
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
    await flushFolder(unpacked)
    await rename(unpacked, path.join(this.folder, version))
    const others = (await readdir(this.folder)).filter(name => ![version, this.#app.version].includes(name))
    await Promise.all(others.map(name => this.remove(name)))
  }

  remove(version: string): Promise<void> {
    return rm(path.join(this.folder, version), { recursive: true, force: true })
  }

  /** The script that starts a version. */
  async script(version: string): Promise<string> {
    const folder = path.join(this.folder, version)
    const { main } = JSON.parse(await readFile(path.join(folder, 'package.json'), 'utf8'))
    return path.join(folder, main)
  }
}

/**
 * Lets a newer downloaded version run in this process, in place of the one that was started. One that can't be
 * loaded is dropped: the application must start.
 */
export async function startNewerVersion(app: Pick<Application, 'folder' | 'version'>): Promise<boolean> {
  const installed = new InstalledVersions(app)
  let version = await installed.newest()
  while (version) {
    try {
      await import(/* @vite-ignore */ pathToFileURL(await installed.script(version)).href)
      return true
    } catch (error) {
      console.error(`Version ${version} does not start`, error)
      await installed.remove(version)
    }
    version = await installed.newest()
  }
  return false
}
