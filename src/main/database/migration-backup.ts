// A new version changes the schema of the database before it is certain that the version runs on this
// computer. Until its windows are shown, a copy of the old database stays beside the new one: if the previous
// version has to take over, it can't read the new schema.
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

/**
 * Copies the database before its schema is changed. Keeps a copy that already exists: no version since then
 * has shown its windows, so that copy is the one to return to.
 */
export function backUpBeforeMigration(connection: Database): void {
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

/**
 * Replaces the database by the copy from before the change of the schema. Returns false if that isn't
 * possible. No connection may be open.
 */
export function restoreBackup(file: string): boolean {
  // Don't restore the copy while the newer database has a log left: SQLite would apply it to the copy.
  if (!existsSync(formerFile(file)) || existsSync(`${file}-wal`)) return false
  renameSync(formerFile(file), file)
  return true
}

export function deleteBackup(file: string): void {
  rmSync(formerFile(file), { force: true })
}
