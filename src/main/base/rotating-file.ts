import { renameSync, rmSync, statSync } from 'node:fs'

const ROTATE_BYTES = 5 * 1024 * 1024

/** Moves a log that has grown too large aside, in place of the one moved before. A missing file is fine. */
export function rotateLogFile(file: string): void {
  try {
    if (statSync(file).size < ROTATE_BYTES) return
    rmSync(`${file}.1`, { force: true })
    renameSync(file, `${file}.1`)
  } catch {
    // No file yet, or one that can't be moved: the next line is appended to what is there.
  }
}
