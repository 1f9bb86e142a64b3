import { homedir } from 'node:os'
import path from 'node:path'

/** Where the system and its user keep what they install, the most important first. */
export function dataFolders(): string[] {
  const { XDG_DATA_HOME, XDG_DATA_DIRS } = process.env
  const own = XDG_DATA_HOME || path.join(homedir(), '.local/share')
  return [own, ...(XDG_DATA_DIRS || '/usr/local/share:/usr/share').split(':')].filter(path.isAbsolute)
}
