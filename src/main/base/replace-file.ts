import { mkdir, rename, rm, writeFile } from 'node:fs/promises'
import path from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'

export const replacingOperations = { mkdir, rename, rm, writeFile, sleep }

// Renaming a file is tried again after these errors, which Windows gives while a virus scanner or a search
// indexer has the file open.
const RENAME_RETRY_CODES = ['EPERM', 'EBUSY', 'EACCES']
const RENAME_MAX_ATTEMPTS = 6
const RENAME_BASE_DELAY_MS = 15

/**
 * Replaces a file as a whole: whatever fails, it has either its old or all of its new content. Only one
 * caller at a time may replace the same file. If the text is an iterable, each piece is created when the
 * previous one has been written.
 */
export async function replaceFile(
  filePath: string,
  text: string | Iterable<string | Buffer>,
  files = replacingOperations,
): Promise<void> {
  await files.mkdir(path.dirname(filePath), { recursive: true })
  // The temporary file always has the same name, so that the next write replaces one left by a crash.
  const temporaryPath = `${filePath}.tmp`
  try {
    // Flush the temporary file before it is renamed: otherwise a power failure could leave an empty file.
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
