import { createReadStream } from 'node:fs'
import { chmod, realpath, stat, writeFile } from 'node:fs/promises'
import { buffer } from 'node:stream/consumers'
import { placeWholeFile } from '../../base/whole-file'

const MAX_SIZE = 10 * 1024 * 1024

/** Files with the environment variables of running programs, which may contain API keys. */
const ENVIRONMENT = /^\/proc\/.+\/environ$/

/** Reads a text file. Refuses any file that couldn't be written back unchanged. */
export async function readTextFile(filePath: string): Promise<string> {
  const stats = await stat(filePath)
  if (!stats.isFile()) throw new Error(`Not a file: ${filePath}`)
  if (ENVIRONMENT.test(await realpath(filePath))) throw new Error(`It may hold keys: ${filePath}`)
  // Read no more than the limit, since some system files have no size and no end.
  const bytes = await buffer(createReadStream(filePath, { end: MAX_SIZE }))
  if (bytes.length > MAX_SIZE) throw new Error(`Larger than 10 MB: ${filePath}`)
  try {
    return new TextDecoder('utf-8', { fatal: true, ignoreBOM: true }).decode(bytes)
  } catch {
    throw new Error(`Not a UTF-8 text file: ${filePath}`)
  }
}

/** Writes a text file. An existing file keeps its permissions. */
export async function writeTextFile(filePath: string, text: string): Promise<void> {
  const before = await stat(filePath).catch(() => null)
  if (before && !before.isFile()) throw new Error(`Not a file: ${filePath}`)
  await placeWholeFile(filePath, async temporaryPath => {
    await writeFile(temporaryPath, text, { mode: before?.mode })
    if (before) await chmod(temporaryPath, before.mode)
  })
}
