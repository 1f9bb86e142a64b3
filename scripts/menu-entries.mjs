// Wayland desktops give keys only to applications of their menu, and ask the user about them by these names.
import { existsSync, mkdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { homedir } from 'node:os'
import path from 'node:path'

const root = path.dirname(import.meta.dirname)
const templates = path.join(import.meta.dirname, 'release/debian')

/** The second is for the keys that work only while somebody dictates; no menu shows it. */
export const MENU_ENTRIES = ['org.nuvra.Nuvra.desktop', 'org.nuvra.Dictation.desktop']

/**
 * A start that was killed leaves its entries behind, and they hide those of a package that is installed later: then they start
 * that one, and go.
 */
const START = 'command -v nuvra >/dev/null && rm -f "$0"/org.nuvra.* && exec nuvra; exec "$@"'

/** The file has backslashes of its own, which are read before the quotes are. */
const quote = word => `"${word.replace(/["`$\\]/g, '\\$&').replaceAll('%', '%%')}"`.replaceAll('\\', '\\\\')

/** For as long as this process runs, unless a package is installed that has them. */
export function enterMenu() {
  const { XDG_DATA_HOME, XDG_DATA_DIRS } = process.env
  const own = path.join(XDG_DATA_HOME || path.join(homedir(), '.local/share'), 'applications')
  const system = (XDG_DATA_DIRS || '/usr/local/share:/usr/share').split(path.delimiter)
  if (system.some(folder => existsSync(path.join(folder, 'applications', MENU_ENTRIES[0])))) return
  mkdirSync(own, { recursive: true })
  const command = ['sh', '-c', START, own, process.execPath, path.join(root, 'scripts/start.mjs')]
  for (const name of MENU_ENTRIES) {
    const entry = readFileSync(path.join(templates, name), 'utf8')
      .replace(/^Exec=.*/m, () => `Exec=${command.map(quote).join(' ')}`)
      .replace(/^Icon=.*/m, () => `Icon=${root}/build/icon.png`)
    const file = path.join(own, name)
    writeFileSync(file, entry)
    process.on('exit', () => rmSync(file, { force: true }))
  }
}
