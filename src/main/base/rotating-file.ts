import { renameSync, rmSync, statSync } from 'node:fs'

const ROTATE_BYTES = 5 * 1024 * 1024

/**
 * Renames a log file that has reached 5 MB to ".1", in place of the previous one. Does nothing when the file
 * is missing.
 */
export function rotateLogFile(file: string): void {
  try {
    if (statSync(file).size < ROTATE_BYTES) return
    rmSync(`${file}.1`, { force: true })
    renameSync(file, `${file}.1`)
  } catch {
    // The file is missing or can't be renamed. In the latter case, the next line is appended to it.
  }
}
