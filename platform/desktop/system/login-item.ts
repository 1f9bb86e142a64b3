import { mkdirSync, rmSync, writeFileSync } from 'node:fs'
import path from 'node:path'
import { baseFolder } from './folders'

const quote = (word: string) => `"${word.replace(/["`$\\]/g, '\\$&').replaceAll('%', '%%')}"`

/** Desktops start what lies in the autostart folder when the user logs in. */
export function setLoginItem(name: string, command: string[], openAtLogin: boolean): void {
  const file = path.join(
    baseFolder('XDG_CONFIG_HOME', '.config'),
    'autostart',
    `${name.toLowerCase()}.desktop`,
  )
  if (!openAtLogin) {
    rmSync(file, { force: true })
    return
  }
  // The file has backslashes of its own, which are read before the quotes are.
  const line = command.map(quote).join(' ').replaceAll('\\', '\\\\')
  mkdirSync(path.dirname(file), { recursive: true })
  writeFileSync(file, `[Desktop Entry]\nType=Application\nName=${name}\nExec=${line}\n`)
}
