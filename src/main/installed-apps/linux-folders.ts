import { homedir } from 'node:os'
import path from 'node:path'

/** Returns the folders with the user's and the system's applications and icons, in order of precedence. */
export function dataFolders(): string[] {
  const { XDG_DATA_HOME, XDG_DATA_DIRS } = process.env
  const own = XDG_DATA_HOME || path.join(homedir(), '.local/share')
  return [own, ...(XDG_DATA_DIRS || '/usr/local/share:/usr/share').split(':')].filter(path.isAbsolute)
}
