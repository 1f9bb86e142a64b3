import { createHash } from 'node:crypto'
import { mkdir, readFile, rename, stat, writeFile } from 'node:fs/promises'
import path from 'node:path'
import { FiltersEngine } from '@ghostery/adblocker'
import { dealerDebugLog } from '../debug-log'
import { downloadList, type Fetch } from './filter-lists'

/** Sites find new ways all the time; the lists themselves ask to be loaded again after four days. */
const FRESH_MS = 4 * 24 * 60 * 60 * 1000

const COSMETICS = { loadCosmeticFilters: true, loadGenericCosmeticsFilters: true }

/**
 * Reading lists takes longer than reading what was made of them: that is kept. The package would also load scripts from
 * the web to run in the sites; our lists need none.
 */
export async function loadFilterEngine(
  urls: string[],
  { cacheFolder, fetch }: { cacheFolder: string; fetch: Fetch },
): Promise<FiltersEngine> {
  const file = path.join(cacheFolder, cacheFileName(urls))
  const build = async () => {
    const lists = await Promise.all(urls.map(url => downloadList(url, fetch)))
    const engine = FiltersEngine.parse(lists.join('\n'), COSMETICS)
    await keep(file, engine.serialize())
    return engine
  }
  try {
    const engine = FiltersEngine.deserialize(await readFile(file))
    const { mtimeMs } = await stat(file)
    // For the next start: the sites of this one are loading already.
    if (Date.now() - mtimeMs > FRESH_MS)
      build().catch(error => dealerDebugLog('[adblock] lists stay old', error))
    return engine
  } catch {
    // There is none, it is damaged, or another version made it.
  }
  return build()
}

function cacheFileName(urls: string[]): string {
  const contents = JSON.stringify({ urls: [...urls].sort(), ...COSMETICS })
  return `engine-${createHash('sha256').update(contents).digest('hex').slice(0, 16)}.bin`
}

async function keep(file: string, bytes: Uint8Array): Promise<void> {
  const unfinished = `${file}.tmp`
  try {
    await mkdir(path.dirname(file), { recursive: true })
    await writeFile(unfinished, bytes)
    await rename(unfinished, file)
  } catch (error) {
    dealerDebugLog('[adblock] cache write failed (non-fatal)', error)
  }
}
