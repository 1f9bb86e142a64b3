import { randomUUID } from 'node:crypto'
import { realpath, rename, rm } from 'node:fs/promises'
import path from 'node:path'
import { flushContent, flushName } from './flush'

/**
 * Puts a file where the user wants it once all of it is written. A full disk or a power failure then leaves no half of it,
 * which would look like a whole one, and the file that it was to replace is still there.
 */
export async function placeWholeFile(
  filePath: string,
  write: (temporaryPath: string) => Promise<unknown>,
): Promise<void> {
  // A link stays one, and leads to the new file.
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
