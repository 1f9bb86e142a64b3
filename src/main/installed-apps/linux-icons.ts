import { readdir, readFile, stat } from 'node:fs/promises'
import { homedir } from 'node:os'
import path from 'node:path'
import { dataFolders } from './linux-folders'

/**
 * Folders for sizes of icons, best first. Icons are shown small, with twice as many pixels on high-resolution
 * displays.
 */
const SIZES = ['scalable', '64x64', '48x48', '96x96', '128x128', '256x256', '512x512', '32x32']

/** Folders in which themes keep the icons of applications. Themes arrange them in one of these ways. */
const PLACES = SIZES.flatMap(size => [`${size}/apps`, `apps/${size.split('x')[0]}`, `${size}/legacy`])

/** Larger icons are not loaded: the page keeps all icons in memory. */
const MAX_BYTES = 1024 * 1024

/** Reads an icon as a data URL. `null` if the path is empty, or the file too large or neither PNG nor SVG. */
export async function readLinuxIcon(file: string): Promise<string | null> {
  const [, type] = /\.(png|svg)$/.exec(file) ?? []
  if (!type) return null
  const status = await stat(file)
  if (!status.isFile() || status.size > MAX_BYTES) return null
  return `data:image/${type === 'svg' ? 'svg+xml' : type};base64,${await readFile(file, 'base64')}`
}

/**
 * Finds the files of icons by their names. An icon can be in any of thousands of folders, so all folders are
 * read once for all names.
 */
export async function findIconFiles(names: ReadonlySet<string>): Promise<Map<string, string>> {
  const folders = [path.join(homedir(), '.icons'), ...dataFolders().map(folder => path.join(folder, 'icons'))]
  const themes = (await Promise.all(folders.map(filesIn))).flat()
  // Look in the theme "hicolor" first: applications install their own icons there. Other themes contain icons
  // that many applications share.
  const isCommon = (theme: string) => path.basename(theme) === 'hicolor'
  const places = [
    ...[...themes.filter(isCommon), ...themes.filter(theme => !isCommon(theme))].flatMap(theme =>
      PLACES.map(place => path.join(theme, place)),
    ),
    ...dataFolders().map(folder => path.join(folder, 'pixmaps')),
  ]
  const icons = new Map<string, string>()
  for (const files of await Promise.all(places.map(filesIn))) {
    for (const extension of ['.svg', '.png']) {
      for (const file of files) {
        const name = path.basename(file, extension)
        if (names.has(name) && file.endsWith(extension) && !icons.has(name)) icons.set(name, file)
      }
    }
  }
  return icons
}

async function filesIn(folder: string): Promise<string[]> {
  const names = await readdir(folder).catch(() => [])
  return names.map(name => `${folder}/${name}`)
}
