import { readdir, readFile, stat } from 'node:fs/promises'
import { homedir } from 'node:os'
import path from 'node:path'
import { dataFolders } from './linux-folders'

/** The best first: icons are shown small, on sharp screens with twice as many points. */
const SIZES = ['scalable', '64x64', '48x48', '96x96', '128x128', '256x256', '512x512', '32x32']

/** Themes sort their icons in one of these ways. */
const PLACES = SIZES.flatMap(size => [`${size}/apps`, `apps/${size.split('x')[0]}`, `${size}/legacy`])

/** The page gets all icons together, and keeps them. */
const MAX_BYTES = 1024 * 1024

/** As a data URL. Null for what a browser can't show. */
export async function readLinuxIcon(file: string): Promise<string | null> {
  const [, type] = /\.(png|svg)$/.exec(file) ?? []
  if (!type) return null
  const status = await stat(file)
  if (!status.isFile() || status.size > MAX_BYTES) return null
  return `data:image/${type === 'svg' ? 'svg+xml' : type};base64,${await readFile(file, 'base64')}`
}

/** The files of these icons, by their names. Each may lie in any of thousands of places, which are read once for all. */
export async function findIconFiles(names: ReadonlySet<string>): Promise<Map<string, string>> {
  const folders = [path.join(homedir(), '.icons'), ...dataFolders().map(folder => path.join(folder, 'icons'))]
  const themes = (await Promise.all(folders.map(filesIn))).flat()
  // Applications bring their icons into that one; the others draw what many applications share.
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
