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
    const lists = filesIn(profile, PAGE_LISTS)
    const cached = CACHES.flatMap(cache => filesIn(path.join(profile, cache), /^(?!index)/))
    const withQuestion = cached.filter(file => !WITHOUT_QUESTION.test(readName(file)))
    for (const file of [...lists, path.join(profile, 'Cache/No_Vary_Search'), ...withQuestion]) {
      try {
        rmSync(file, { recursive: true, force: true })
      } catch (error) {
        // Go on: the other files contain questions, too.
        console.error(error)
      }
    }
  }
}

/** Lists the files and folders with such a name; none if the folder is missing or unreadable. */
function filesIn(folder: string, name: RegExp): string[] {
  try {
    const names = readdirSync(folder).filter(each => name.test(each))
    return names.map(each => path.join(folder, each))
  } catch {
    return []
  }
}

/**
 * Reads the name under which the browser has cached a file. It contains the address. An unreadable file has an
 * empty name.
 */
function readName(file: string): string {
  const start = Buffer.alloc(2048)
  try {
    const descriptor = openSync(file, 'r')
    readSync(descriptor, start)
    closeSync(descriptor)
  } catch {
    return ''
  }
  return start.toString('latin1', 24, 24 + start.readUInt32LE(12))
}
