import { mkdirSync, rmSync, writeFileSync } from 'node:fs'
import { homedir } from 'node:os'
import path from 'node:path'

const quote = (word: string) => `"${word.replace(/["`$\\]/g, '\\$&').replaceAll('%', '%%')}"`

/** Desktops start what lies in the autostart folder when the user logs in. */
export function setLoginItem(name: string, command: string[], openAtLogin: boolean): void {
  const configuration = process.env.XDG_CONFIG_HOME || path.join(homedir(), '.config')
  const file = path.join(configuration, 'autostart', `${name.toLowerCase()}.desktop`)
  if (!openAtLogin) {
    rmSync(file, { force: true })
    return
  }
  const line = command.map(quote).join(' ')
  mkdirSync(path.dirname(file), { recursive: true })
  writeFileSync(file, `[Desktop Entry]\nType=Application\nName=${name}\nExec=${line}\n`)
}
