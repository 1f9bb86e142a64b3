// Adds Nuvra to the desktop's menu while it runs from a clone. Wayland desktops give global shortcuts only to
// applications in their menu, and show the name of the entry when they ask the user about them.
import { existsSync, mkdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { homedir } from 'node:os'
import path from 'node:path'

const root = path.dirname(import.meta.dirname)
const templates = path.join(import.meta.dirname, 'release/debian')

/**
 * Desktop files of the menu entries. The second one is hidden: it stands for the shortcuts that work only
 * during a dictation.
 */
export const MENU_ENTRIES = ['org.nuvra.Nuvra.desktop', 'org.nuvra.Dictation.desktop']

/**
 * Command of the menu entries. A start that was killed leaves its entries behind, where they would hide those
 * of a package that is installed later. In that case the command deletes the entries and starts the package.
 */
const START = 'command -v nuvra >/dev/null && rm -f "$0"/org.nuvra.* && exec nuvra; exec "$@"'

/**
 * Quotes a word for the `Exec` line of a desktop file. Backslashes are doubled once more, because the file's
 * own escapes are resolved before the quotes.
 */
const quote = word => `"${word.replace(/["`$\\]/g, '\\$&').replaceAll('%', '%%')}"`.replaceAll('\\', '\\\\')

/** Adds the menu entries until this process ends, unless an installed package has added them already. */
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
