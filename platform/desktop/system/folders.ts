import { existsSync, readFileSync } from 'node:fs'
import { homedir, tmpdir } from 'node:os'
import path from 'node:path'
import type { FolderName } from '../contract'

/** The paths of the application's folders. Code that writes to a folder has to create it. */
export class Folders {
  readonly #resources: string
  #userData: string

  constructor(name: string, resources: string) {
    this.#resources = resources
    this.#userData = path.join(baseFolder('XDG_CONFIG_HOME', '.config'), name)
  }

  setUserData(folder: string): void {
    this.#userData = path.resolve(folder)
  }

  get(name: FolderName): string {
    switch (name) {
      case 'app-data':
        return baseFolder('XDG_CONFIG_HOME', '.config')
      case 'user-data':
        return this.#userData
      case 'logs':
        return path.join(this.#userData, 'logs')
      case 'temp':
        return tmpdir()
      case 'resources':
        return this.#resources
      case 'desktop':
        return desktopFolder()
    }
  }
}

/** The folder whose files the desktop shows; the user's home if there is none. */
function desktopFolder(): string {
  const names = path.join(baseFolder('XDG_CONFIG_HOME', '.config'), 'user-dirs.dirs')
  const named = existsSync(names) && /^XDG_DESKTOP_DIR="(.+)"$/m.exec(readFileSync(names, 'utf8'))?.[1]
  const folder = named ? named.replace(/^\$HOME/, homedir()) : path.join(homedir(), 'Desktop')
  return existsSync(folder) ? folder : homedir()
}

/**
 * Returns the folder that an environment variable of the desktop names, such as `XDG_CONFIG_HOME`. If the
 * variable is missing or has a relative path, a default folder in the user's home is used.
 */
export function baseFolder(variable: string, inHome: string): string {
  const named = process.env[variable]
  return named && path.isAbsolute(named) ? named : path.join(homedir(), inHome)
}
