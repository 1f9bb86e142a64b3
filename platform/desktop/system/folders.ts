import { existsSync, readFileSync } from 'node:fs'
import { homedir, tmpdir } from 'node:os'
import path from 'node:path'
import type { FolderName } from '../contract'

/** Where the application keeps its things. Only names them: whoever writes makes the folder. */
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

/** Whose desktop shows no files looks for them at home. */
function desktopFolder(): string {
  const names = path.join(baseFolder('XDG_CONFIG_HOME', '.config'), 'user-dirs.dirs')
  const named = existsSync(names) && /^XDG_DESKTOP_DIR="(.+)"$/m.exec(readFileSync(names, 'utf8'))?.[1]
  const folder = named ? named.replace(/^\$HOME/, homedir()) : path.join(homedir(), 'Desktop')
  return existsSync(folder) ? folder : homedir()
}

/** The folder that the desktop names for a purpose; a relative one counts as none. */
export function baseFolder(variable: string, inHome: string): string {
  const named = process.env[variable]
  return named && path.isAbsolute(named) ? named : path.join(homedir(), inHome)
}
