import { existsSync } from 'node:fs'
import { link, mkdir, mkdtemp, rm } from 'node:fs/promises'
import path from 'node:path'
import type { NativeDragFile } from '#shared/capsule/records'
import { uniqueAttachmentName } from '#shared/notes/file-names'

/**
 * Hands the files of notes to other applications under the names that the user knows: they are stored under
 * their ids. These copies stay as long as the application runs, since nothing tells when another application
 * has read them.
 */
export class DraggedFiles {
  readonly #folder: string
  #isCleared: Promise<void> | null = null

  constructor(userDataFolder: string) {
    this.#folder = path.join(userDataFolder, 'dragged-files')
  }

  /** Links the files into a new folder under their names. Resolves to their paths, without missing files. */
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
        // On a full disk, or one without hard links, hand out the stored file, whose name is its id.
        return existsSync(file.path) ? [file.path] : []
      }
    })
    return (await Promise.all(handedOut)).flat()
  }

  async #makeFolder(): Promise<string> {
    // Before the first drag, delete copies of dragged files that are left over from a crash.
    this.#isCleared ??= this.clear()
    await this.#isCleared
    await mkdir(this.#folder, { recursive: true })
    return mkdtemp(path.join(this.#folder, 'drag-'))
  }

  clear(): Promise<void> {
    return rm(this.#folder, { recursive: true, force: true })
  }
}
