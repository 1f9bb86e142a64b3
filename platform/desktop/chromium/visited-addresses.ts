import { closeSync, openSync, readdirSync, readSync, rmSync } from 'node:fs'
import path from 'node:path'

/**
 * Matches the files and folders in a browser profile that list visited pages: open ones, those with an icon,
 * and those with a download. The browser creates them again.
 */
const PAGE_LISTS = /^(Sessions|Favicons|History|DownloadMetadata|shared_proto_db)/
/** Folders in a browser profile with a file for each address that it has loaded. */
const CACHES = ['Cache/Cache_Data', 'Code Cache/js']
/**
 * Matches the cache names of scripts, styles and fonts whose addresses have no place for a question. Sites open
 * faster with them. For a compiled script, the name of the site follows the address.
 */
const WITHOUT_QUESTION = /^[^?%+]*\.(css|js|woff2?)( \n\S*)?$/

/**
 * Deletes the addresses and pages that a closed browser has left in its profiles: they contain the user's
 * questions to sites. Cookies and other data that the sites have stored themselves stay.
 */
export function deleteVisitedAddresses(browserFolder: string): void {
  const profiles = readdirSync(browserFolder, { withFileTypes: true }).filter(entry => entry.isDirectory())
  for (const { name } of profiles) {
    const profile = path.join(browserFolder, name)
    const lists = readdirSync(profile).filter(file => PAGE_LISTS.test(file))
    for (const list of [...lists, 'Cache/No_Vary_Search'])
      rmSync(path.join(profile, list), { recursive: true, force: true })
    for (const file of CACHES.flatMap(cache => cachedFiles(path.join(profile, cache)))) {
      if (!WITHOUT_QUESTION.test(readName(file))) rmSync(file, { force: true })
    }
  }
}

function cachedFiles(cache: string): string[] {
  try {
    const names = readdirSync(cache).filter(name => !name.startsWith('index'))
    return names.map(name => path.join(cache, name))
  } catch {
    return []
  }
}

/** Reads the name under which the browser has cached a file. It contains the address. */
function readName(file: string): string {
  const start = Buffer.alloc(2048)
  const descriptor = openSync(file, 'r')
  readSync(descriptor, start)
  closeSync(descriptor)
  return start.toString('latin1', 24, 24 + start.readUInt32LE(12))
}
