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
    // A crash leaves some behind.
    this.#isCleared ??= this.clear()
    await this.#isCleared
    await mkdir(this.#folder, { recursive: true })
    const folder = await mkdtemp(path.join(this.#folder, 'drag-'))
    const taken = new Set<string>()
    const linked = files.map(async file => {
      const named = path.join(folder, uniqueAttachmentName(file.displayName, taken))
      return link(file.path, named).then(
        () => [named],
        () => [],
      )
    })
    return (await Promise.all(linked)).flat()
  }

  clear(): Promise<void> {
    return rm(this.#folder, { recursive: true, force: true })
  }
}
