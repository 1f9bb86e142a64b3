import { existsSync } from 'node:fs'
import { readdir, readFile } from 'node:fs/promises'
import { homedir } from 'node:os'
import path from 'node:path'
import { dataFolders } from './linux-applications'

/** The best first: icons are shown small, on sharp screens with twice as many points. */
const SIZES = ['scalable', '64x64', '48x48', '96x96', '128x128', '256x256', '512x512', '32x32']

/** Themes sort their icons in one of these ways. */
const PLACES = SIZES.flatMap(size => [`${size}/apps`, `apps/${size.split('x')[0]}`, `${size}/legacy`])

/** As a data URL. Null where there is none that a browser could show. */
export async function readLinuxIcon(icon: string): Promise<string | null> {
  const file = await findIcon(icon)
  if (!file) return null
  const type = file.endsWith('.svg') ? 'svg+xml' : 'png'
  return `data:image/${type};base64,${await readFile(file, 'base64')}`
}

async function findIcon(icon: string): Promise<string | undefined> {
  if (path.isAbsolute(icon)) return /\.(png|svg)$/.test(icon) ? icon : undefined
  const folders = [path.join(homedir(), '.icons'), ...dataFolders().map(folder => path.join(folder, 'icons'))]
  const themes = await Promise.all(folders.map(folder => readdir(folder).catch(() => [])))
  // Applications bring their icons into that one; the others draw what many applications share.
  const places = ['hicolor', ...new Set(themes.flat())].flatMap(theme =>
    folders.flatMap(folder => PLACES.map(place => path.join(folder, theme, place))),
  )
  const pixmaps = dataFolders().map(folder => path.join(folder, 'pixmaps'))
  const name = icon.replace(/\.(png|svg|xpm)$/, '')
  return [...places, ...pixmaps]
    .flatMap(place => [path.join(place, `${name}.svg`), path.join(place, `${name}.png`)])
    .find(existsSync)
}
