import { mkdir, readFile, stat } from 'node:fs/promises'
import path from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import type { Desktop } from '#desktop/contract'
import type { CatalogEntry } from './catalog-entry'
import { logIconStep } from './icon-log'
import { findMacIconHelper, ICON_EDGE, type IconJob, runMacIconHelper } from './mac-icon-helper'

/**
 * Requests for icons are collected for this time. A page asks for a screenful of icons at once, and one run
 * of the helper program draws them all.
 */
const BATCH_MS = 16

interface Batch {
  jobs: IconJob[]
  /** Resolves to the files that the helper program has written. */
  written: Promise<Set<string>>
}

/**
 * Loads the icons of macOS applications. Those that the helper program draws are stored as files, and a
 * changed application gets a new one.
 */
export class MacIcons {
  readonly #desktop: Pick<Desktop, 'app' | 'images'>
  #helper: string | undefined | null = null
  #batch: Batch | null = null

  constructor(desktop: Pick<Desktop, 'app' | 'images'>) {
    this.#desktop = desktop
  }

  /** Resolves to the icon as PNG, or to `null` if there is none. */
  async loadMacAppIcon(application: CatalogEntry): Promise<Uint8Array | null> {
    const iconFile = await this.#iconFile(application)
    const kept = await readIcon(iconFile)
    logIconStep(kept ? 'found on disk' : 'not on disk', iconFile)
    return (
      kept ??
      (await this.#drawWithHelper({ appPath: application.path, iconFile })) ??
      this.#desktop.images.iconOfFile(application.path, ICON_EDGE)
    )
  }

  async #iconFile({ identifier, path: appPath }: CatalogEntry): Promise<string> {
    const changed = await stat(appPath).then(
      ({ mtimeMs }) => Math.floor(mtimeMs),
      () => 0,
    )
    const name = `${identifier.replace(/[^A-Za-z0-9._-]/g, '_')}@${changed}.png`
    return path.join(this.#desktop.app.folder('user-data'), 'installed-app-icons', 'mac', name)
  }

  async #drawWithHelper(job: IconJob): Promise<Uint8Array | null> {
    if (this.#helper === null) this.#helper = findMacIconHelper(this.#desktop.app)
    // Leave out paths with tabs or line breaks, which separate the fields and jobs for the helper program.
    if (!this.#helper || /[\t\r\n]/.test(job.appPath)) return null
    this.#batch ??= this.#startBatch(this.#helper)
    this.#batch.jobs.push(job)
    const isWritten = (await this.#batch.written).has(job.iconFile)
    logIconStep(isWritten ? 'drawn by the helper program' : 'not drawn by the helper program', job.appPath)
    return isWritten ? readIcon(job.iconFile) : null
  }

  #startBatch(helper: string): Batch {
    const jobs: IconJob[] = []
    const draw = async () => {
      await sleep(BATCH_MS)
      this.#batch = null
      await mkdir(path.dirname(jobs[0]!.iconFile), { recursive: true })
      return runMacIconHelper(helper, jobs)
    }
    const written = draw().catch(error => {
      logIconStep('the helper program failed', String(error))
      return new Set<string>()
    })
    return { jobs, written }
  }
}

/** Reads an icon file. `null` if it is empty or can't be read. */
async function readIcon(file: string): Promise<Uint8Array | null> {
  const png = await readFile(file).catch(() => null)
  return png?.length ? png : null
}
