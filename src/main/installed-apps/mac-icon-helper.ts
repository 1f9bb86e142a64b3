// Runs a small program that belongs to the application and draws the icons of many applications at once.
// Without it, icons come from the desktop.
import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { existsSync } from 'node:fs'
import path from 'node:path'
import { text } from 'node:stream/consumers'
import type { Application } from '#desktop/contract'

const PROGRAM = 'mac-app-icon'
const MAX_PARENT_FOLDERS = 8

export interface IconJob {
  appPath: string
  iconFile: string
}

export const ICON_EDGE = 128

/** Draws icons into files. Resolves to the files that were written. */
export async function runMacIconHelper(helper: string, jobs: IconJob[]): Promise<Set<string>> {
  const program = spawn(helper, [], { stdio: ['pipe', 'pipe', 'ignore'] })
  await once(program, 'spawn')
  // Ignore write errors: the program may exit before it has read all jobs.
  program.stdin.on('error', () => {})
  program.stdin.end(jobs.map(job => `${job.appPath}\t${job.iconFile}\t${ICON_EDGE}\n`).join(''))
  const output = await text(program.stdout)
  const answers = output.split(/\r?\n/).map(line => line.split('\t'))
  return new Set(answers.flatMap(([state, file]) => (state === 'OK' && file ? file : [])))
}

export function findMacIconHelper(
  app: Pick<Application, 'isPackaged' | 'folder'>,
  startFolder = import.meta.dirname,
): string | undefined {
  const chosen = process.env.NUV_MAC_APP_ICON_HELPER
  if (chosen && existsSync(chosen)) return chosen
  if (app.isPackaged) return [path.join(app.folder('resources'), PROGRAM)].find(existsSync)
  const folders = Array.from({ length: MAX_PARENT_FOLDERS }, (_, level) =>
    path.resolve(startFolder, '../'.repeat(level)),
  )
  return folders.map(folder => path.join(folder, 'tools', PROGRAM, 'build', PROGRAM)).find(existsSync)
}
