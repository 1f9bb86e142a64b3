import {
  closeSync,
  existsSync,
  fsync,
  mkdirSync,
  openSync,
  readFileSync,
  rmSync,
  writeFileSync,
} from 'node:fs'
import path from 'node:path'
import { entryCommand, readEntryCommand } from './entry-command'
import { baseFolder } from './folders'

/** Desktops start what lies in this folder when the user logs in. */
const loginItemFile = (name: string) =>
  path.join(baseFolder('XDG_CONFIG_HOME', '.config'), 'autostart', `${name.toLowerCase()}.desktop`)

export function hasLoginItem(name: string): boolean {
  const file = loginItemFile(name)
  // Some desktops keep the file of a program that their user has switched off.
  return (
    existsSync(file) && !/^(Hidden=true|X-GNOME-Autostart-enabled=false)/m.test(readFileSync(file, 'utf8'))
  )
}

/** Whether what it starts is still where it was. */
export function leadsToProgram(name: string): boolean {
  const command = readEntryCommand(readFileSync(loginItemFile(name), 'utf8'))
  return command.filter(word => path.isAbsolute(word)).every(word => existsSync(word))
}

export function setLoginItem(name: string, command: string[], openAtLogin: boolean): void {
  const file = loginItemFile(name)
  if (!openAtLogin) {
    rmSync(file, { force: true })
    return
  }
  mkdirSync(path.dirname(file), { recursive: true })
  const handle = openSync(file, 'w')
  writeFileSync(handle, `[Desktop Entry]\nType=Application\nName=${name}\nExec=${entryCommand(command)}\n`)
  // A power failure would leave it empty. The disk may take its time.
  fsync(handle, () => closeSync(handle))
}
