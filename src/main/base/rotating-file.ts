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
    // Ignore the error: a missing log file needn't be renamed, and one that can't be renamed goes on growing.
  }
}
