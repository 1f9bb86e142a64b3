import { createHash } from 'node:crypto'
import { mkdir, readFile, rename, stat, writeFile } from 'node:fs/promises'
import path from 'node:path'
import { FiltersEngine } from '@ghostery/adblocker'
import { dealerDebugLog } from '../debug-log'
import { downloadList, type Fetch } from './filter-lists'

/**
 * Cached filter lists older than this are downloaded again. The lists themselves ask for four days, since
 * sites keep finding new ways around them.
 */
const FRESH_MS = 4 * 24 * 60 * 60 * 1000

const COSMETICS = { loadCosmeticFilters: true, loadGenericCosmeticsFilters: true }

/**
 * Loads the filter engine from the cache, or builds it from downloaded lists and caches it: parsing the lists
 * takes longer than loading a built engine. The package's own loader would also download scripts to run in
 * the sites, which these lists don't need.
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
    // Download newer lists for the next start only: the sites of this one are already loading.
    if (Date.now() - mtimeMs > FRESH_MS)
      build().catch(error => dealerDebugLog('[adblock] filter lists could not be updated', error))
    return engine
  } catch {
    // The cache file is missing, damaged or from another version: build the engine anew.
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
