// What the user is told to be stored has to outlast a power failure. The system writes it out up to half a minute later.
import { open } from 'node:fs/promises'
import path from 'node:path'

/** Until then a power failure leaves the file empty. */
export async function flushContent(file: string): Promise<void> {
  // Copies of protected files are protected, too.
  const handle = await open(file, 'r')
  await handle.sync().finally(() => handle.close())
}

/** Until then a power failure takes back the name that the file has just got. */
export async function flushName(file: string): Promise<void> {
  try {
    const folder = await open(path.dirname(file), 'r')
    await folder.sync().finally(() => folder.close())
  } catch {
    // Some systems and drives do this by themselves, and refuse to be asked.
  }
}
