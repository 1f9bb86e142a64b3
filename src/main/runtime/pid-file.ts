// A file with the process id of the running runtime program, so that the next start can end one that a crash
// has left behind. The tiny file is read and written synchronously, so that the end of one program can't
// delete the record of the next one.
import { readFileSync, rmSync, writeFileSync } from 'node:fs'
import path from 'node:path'
import { z } from 'zod'

const recordSchema = z.object({
  pid: z.int().positive(),
  /** Time at which the runtime program was started, in ISO format. */
  startedAt: z.string(),
  binaryPath: z.string(),
})
export type RuntimePidRecord = z.infer<typeof recordSchema>

export function runtimePidFilePath(userDataFolder: string): string {
  return path.join(userDataFolder, 'nuv-runtime.pid')
}

/** Reads the runtime program's pid file; `null` when it is missing or invalid. */
export function readRuntimePidFile(file: string): RuntimePidRecord | null {
  try {
    return recordSchema.parse(JSON.parse(readFileSync(file, 'utf8')))
  } catch {
    return null
  }
}

export function writeRuntimePidFile(file: string, { pid, startedAt, binaryPath }: RuntimePidRecord): void {
  writeFileSync(file, `${JSON.stringify({ pid, startedAt, binaryPath })}\n`)
}

export function removeRuntimePidFile(file: string): void {
  try {
    rmSync(file, { force: true })
  } catch (error) {
    logPidFile(`remove failed: ${error instanceof Error ? error.message : error}`)
  }
}

export function logPidFile(text: string): void {
  console.log(`[nuv][runtime-pidfile] ${text}`)
}
