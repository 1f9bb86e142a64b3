import { homedir } from 'node:os'
import path from 'node:path'
import { z } from 'zod'

export const pathSchema = z.string().min(1).describe('Absolute, or relative to the home folder')

export function resolveWorkspacePath(folder: string, given = '.'): string {
  return path.resolve(folder, given.replace(/^~(?=\/|$)/, homedir()))
}

/** As people write it. */
export const shownPath = (file: string) =>
  file.startsWith(`${homedir()}/`) ? file.replace(homedir(), '~') : file
