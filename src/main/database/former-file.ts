// A new version changes the schema before anybody knows whether it runs on this computer. Until its windows are there, the
// database stays beside the new one as it was: the version before, which takes over, can't read any other.
import {
  closeSync,
  constants,
  copyFileSync,
  existsSync,
  fsyncSync,
  openSync,
  renameSync,
  rmSync,
} from 'node:fs'
import type { Database } from 'better-sqlite3'

const formerFile = (file: string) => `${file}.former`

/** An older one stays: no version that came after it has shown a window. */
export function keepFormerFile(connection: Database): void {
  const former = formerFile(connection.name)
  if (existsSync(former)) return
  connection.pragma('wal_checkpoint(TRUNCATE)')
  const copy = `${former}.copy`
  try {
    copyFileSync(connection.name, copy, constants.COPYFILE_FICLONE)
    const handle = openSync(copy, 'r')
    fsyncSync(handle)
    closeSync(handle)
    renameSync(copy, former)
  } finally {
    rmSync(copy, { force: true })
  }
}

/** No connection may be open. False when there is none. */
export function bringBackFormerFile(file: string): boolean {
  // A log that could not be emptied would be taken for that of the former file.
  if (!existsSync(formerFile(file)) || existsSync(`${file}-wal`)) return false
  renameSync(formerFile(file), file)
  return true
}

export function forgetFormerFile(file: string): void {
  rmSync(formerFile(file), { force: true })
}
