import { existsSync } from 'node:fs'
import { link, mkdir, mkdtemp, rm } from 'node:fs/promises'
import path from 'node:path'
import type { NativeDragFile } from '#shared/capsule/records'
import { uniqueAttachmentName } from '#shared/notes/file-names'

/**
 * Gives the files of notes to other applications under the names that the user knows: where they are kept they are
 * called after their ids. They stay as long as the application runs, since nobody tells when another one has read them.
 */
export class DraggedFiles {
  readonly #folder: string
  #isCleared: Promise<void> | null = null

  constructor(userDataFolder: string) {
    this.#folder = path.join(userDataFolder, 'dragged-files')
  }

  /** The paths of those that are still on the disk. */
  async handOut(files: Pick<NativeDragFile, 'path' | 'displayName'>[]): Promise<string[]> {
    if (!files.length) return []
    const folder = this.#makeFolder()
    const taken = new Set<string>()
    const handedOut = files.map(async file => {
      const name = uniqueAttachmentName(file.displayName, taken)
      try {
        const named = path.join(await folder, name)
        await link(file.path, named)
        return [named]
      } catch {
        // On a full disk, or one without links, it goes out under its id.
        return existsSync(file.path) ? [file.path] : []
      }
    })
    return (await Promise.all(handedOut)).flat()
  }

  async #makeFolder(): Promise<string> {
    // A crash leaves some behind.
    this.#isCleared ??= this.clear()
    await this.#isCleared
    await mkdir(this.#folder, { recursive: true })
    return mkdtemp(path.join(this.#folder, 'drag-'))
  }

  clear(): Promise<void> {
    return rm(this.#folder, { recursive: true, force: true })
  }
}
