import { realpath } from 'node:fs/promises'
import { homedir } from 'node:os'
import path from 'node:path'
import { z } from 'zod'

export const pathSchema = z.string().min(1).describe('Absolute, or relative to the home folder')

export function resolveWorkspacePath(folder: string, given = '.'): string {
  return path.resolve(folder, given.replace(/^~(?=\/|$)/, homedir()))
}

/** Where a change of the file ends up, as people write it: what looks like a list may be a link to a program's settings. */
export async function shownPlace(file: string): Promise<string> {
  const place = await placeOf(file)
  return place.startsWith(`${homedir()}/`) ? place.replace(homedir(), '~') : place
}

async function placeOf(file: string): Promise<string> {
  const folder = path.dirname(file)
  if (folder === file) return file
  return realpath(file).catch(async () => path.join(await placeOf(folder), path.basename(file)))
}
