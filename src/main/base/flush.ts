// Flushes files to the disk. The system may keep written data in memory for half a minute, and a power
// failure would lose what the user was told is saved.
import { open } from 'node:fs/promises'
import path from 'node:path'

/** Flushes the content of a file. A power failure before that can leave the file empty. */
export async function flushContent(file: string): Promise<void> {
  // Open the file only for reading, which is also possible if it is the copy of a write-protected file.
  const handle = await open(file, 'r')
  await handle.sync().finally(() => handle.close())
}

/**
 * Flushes the folder of a file that was just created or renamed. A power failure before that can undo the new
 * name.
 */
export async function flushName(file: string): Promise<void> {
  try {
    const folder = await open(path.dirname(file), 'r')
    await folder.sync().finally(() => folder.close())
  } catch {
    // Ignore the error: some systems and drives flush folders by themselves, and reject the request.
  }
}
