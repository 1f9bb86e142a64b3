import { mkdir, rename, rm, writeFile } from 'node:fs/promises'
import path from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'

export const replacingOperations = { mkdir, rename, rm, writeFile, sleep }

// What Windows answers while a virus scanner or an indexer holds a file for a moment.
const RENAME_RETRY_CODES = ['EPERM', 'EBUSY', 'EACCES']
const RENAME_MAX_ATTEMPTS = 6
const RENAME_BASE_DELAY_MS = 15

/**
 * The file is there as it was or with all of its new text, whatever happens meanwhile. One caller at a time may replace
 * it. Of a long text given in pieces, each is made when the one before it has been written.
 */
export async function replaceFile(
  filePath: string,
  text: string | Iterable<string | Buffer>,
  files = replacingOperations,
): Promise<void> {
  await files.mkdir(path.dirname(filePath), { recursive: true })
  // Always the same: what a killed process leaves is replaced by the next write.
  const temporaryPath = `${filePath}.tmp`
  try {
    // Flushed first, or a power failure could leave the new name on an empty file.
    await files.writeFile(temporaryPath, text, { flush: true })
    await renameWithRetry(temporaryPath, filePath, files)
  } catch (error) {
    await files.rm(temporaryPath, { force: true }).catch(() => {})
    throw error
  }
}

async function renameWithRetry(from: string, to: string, files: typeof replacingOperations): Promise<void> {
  for (let attempt = 1; ; attempt += 1) {
    try {
      return await files.rename(from, to)
    } catch (error) {
      const isHeld = RENAME_RETRY_CODES.includes(String((error as NodeJS.ErrnoException).code))
      if (attempt === RENAME_MAX_ATTEMPTS || !isHeld) throw error
      await files.sleep(RENAME_BASE_DELAY_MS * 2 ** (attempt - 1))
    }
  }
}
