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

/** The file that starts the application at login: desktops run all entries in the folder `autostart`. */
const loginItemFile = (name: string) =>
  path.join(baseFolder('XDG_CONFIG_HOME', '.config'), 'autostart', `${name.toLowerCase()}.desktop`)

export function hasLoginItem(name: string): boolean {
  const file = loginItemFile(name)
  // Look into the file, too: when the user switches a login item off, some desktops only mark its file.
  return (
    existsSync(file) && !/^(Hidden=true|X-GNOME-Autostart-enabled=false)/m.test(readFileSync(file, 'utf8'))
  )
}

/** Whether the program that the login item starts still exists. */
export function loginItemWorks(name: string): boolean {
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
  // Flush the login item's file, or a power failure could leave it empty. Don't wait for a slow disk.
  fsync(handle, () => closeSync(handle))
}
