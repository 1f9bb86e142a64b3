import { realpath } from 'node:fs/promises'
import { homedir } from 'node:os'
import path from 'node:path'
import { z } from 'zod'

export const pathSchema = z.string().min(1).describe('Absolute, or relative to the home folder')

export function resolveWorkspacePath(folder: string, given = '.'): string {
  return path.resolve(folder, given.replace(/^~(?=\/|$)/, homedir()))
}

/**
 * Returns the path of the file that a change would affect, for the question to the user: a file with a
 * harmless name may be a link to the settings of a program.
 */
export async function shownPlace(file: string): Promise<string> {
  const place = await placeOf(file)
  return place.startsWith(`${homedir()}/`) ? place.replace(homedir(), '~') : place
}

async function placeOf(file: string): Promise<string> {
  const folder = path.dirname(file)
  if (folder === file) return file
  return realpath(file).catch(async () => path.join(await placeOf(folder), path.basename(file)))
}
