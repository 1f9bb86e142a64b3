import { randomUUID } from 'node:crypto'
import { realpath, rename, rm } from 'node:fs/promises'
import path from 'node:path'
import { flushContent, flushName } from './flush'

/**
 * Writes a file completely or not at all. After a full disk or a power failure, the file that it should
 * replace is still there, and no incomplete one that would look complete.
 */
export async function placeWholeFile(
  filePath: string,
  write: (temporaryPath: string) => Promise<unknown>,
): Promise<void> {
  // Replace the file that a symbolic link leads to, not the link.
  const place = await realpath(filePath).catch(() => filePath)
  const temporaryPath = path.join(path.dirname(place), `.${randomUUID()}.tmp`)
  try {
    await write(temporaryPath)
    await flushContent(temporaryPath)
    await rename(temporaryPath, place)
    await flushName(place)
  } catch (error) {
    await rm(temporaryPath, { force: true }).catch(() => {})
    throw error
  }
}
