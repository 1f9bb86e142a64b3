// The log of development builds: one file in the temporary folder. Failures of the console are written to it,
// too.
import { appendFileSync, mkdirSync } from 'node:fs'
import os from 'node:os'
import path from 'node:path'
import { getDesktop } from './desktop'
import { rotateLogFile } from './rotating-file'

export const DEV_LOG_FILE = path.join(os.tmpdir(), 'nuvra-main.log')

/** Appends text to the log file. Never throws. */
export function appendDevLogFile(text: string, file = DEV_LOG_FILE): void {
  try {
    mkdirSync(path.dirname(file), { recursive: true })
    rotateLogFile(file)
    appendFileSync(file, text)
  } catch {
    // Logging must not break the operation that logs.
  }
}

export function devLog(message: string, error?: unknown): void {
  if (getDesktop().app.isPackaged) return
  const cause = error === undefined ? '' : ` ${describeError(error)}`
  appendDevLogFile(`[${new Date().toISOString()}] ${message}${cause}\n`)
}

export function describeError(error: unknown): string {
  return error instanceof Error ? `${error.name}: ${error.message}\n${error.stack ?? ''}` : String(error)
}
