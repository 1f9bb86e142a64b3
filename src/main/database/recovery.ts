import { copyFileSync, existsSync, readdirSync, renameSync, rmSync, writeFileSync } from 'node:fs'
import path from 'node:path'
import { isDamageError } from './damage'
import { type SavedRows, saveReadableRows } from './readable-copy'
import { graftSchema, hasWholeSchema } from './schema-graft'

/** What was saved of a damaged database. */
export interface Recovery extends SavedRows {
  /** Path of the damaged file, which is kept unchanged if rows were lost, and otherwise deleted. */
  damagedFile: string
}

/** Endings of the files that SQLite creates beside a database. */
const LOG_PARTS = ['-wal', '-shm', '-journal']

/**
 * Replaces a damaged database by a new one with every row that can still be read. The damaged file is kept
 * beside it if rows were lost. No connection may be open.
 */
export function recoverDatabase(file: string): Recovery {
  const damagedFile = `${damagedPrefix(file)}${new Date().toISOString().replace(/[:.]/g, '-')}`
  let saved: SavedRows
  try {
    saved = readCopy(file)
    renameSync(file, damagedFile)
  } finally {
    finishRecovery(file)
  }
  // The new database only lacks rows that the user has deleted, so the damaged one isn't needed.
  if (!saved.lostRows) removeDatabase(damagedFile)
  return { damagedFile, ...saved }
}

/**
 * Finishes a recovery or cleans up after it, even if it was interrupted by a crash. The damaged file is only
 * moved away once the new one is complete: if there is no database file, the new one takes its place. Returns
 * whether that was the case.
 */
export function finishRecovery(file: string): boolean {
  const { copy, recovered } = workFiles(file)
  const isComplete = !existsSync(file) && existsSync(recovered)
  if (isComplete) {
    // Move the log of the damaged file away, too: SQLite would apply it to the new file.
    const damagedFile = damagedFiles(file).at(-1) ?? `${damagedPrefix(file)}unknown`
    for (const part of LOG_PARTS) if (existsSync(file + part)) renameSync(file + part, damagedFile + part)
    renameSync(recovered, file)
  }
  removeDatabase(copy)
  removeDatabase(recovered)
  return isComplete
}

const workFiles = (file: string) => ({ copy: `${file}.copy`, recovered: `${file}.recovered` })

function readCopy(file: string): SavedRows {
  const { copy, recovered } = workFiles(file)
  const startAnew = () => {
    removeDatabase(copy)
    removeDatabase(recovered)
    for (const part of ['', '-wal']) if (existsSync(file + part)) copyFileSync(file + part, copy + part)
  }
  startAnew()
  try {
    const saved = saveReadableRows(copy, recovered)
    if ((!saved.lostRows || hasRows(saved)) && hasWholeSchema(recovered)) return saved
  } catch {}
  // Perhaps only the schema is damaged. Try again with the schema of a new database.
  startAnew()
  graftSchema(copy)
  try {
    return saveReadableRows(copy, recovered)
  } catch (error) {
    if (!isDamageError(error)) throw error
    removeDatabase(recovered)
    // Nothing can be recovered. Write an empty file, which SQLite takes for a new database.
    writeFileSync(recovered, '')
    return { lostRows: true, notes: 0, historyEntries: 0 }
  }
}

/**
 * Whether any note or history entry could be recovered. If not, the user starts without notes and history.
 */
export function hasRows({ notes, historyEntries }: SavedRows): boolean {
  return notes + historyEntries > 0
}

export function hasDamagedCopy(file: string): boolean {
  return damagedFiles(file).length > 0
}

const damagedPrefix = (file: string) => `${file}.damaged-`

/** Paths of the damaged files that were kept, the latest one last. */
function damagedFiles(file: string): string[] {
  const folder = path.dirname(file)
  return readdirSync(folder)
    .map(name => path.join(folder, name))
    .filter(name => name.startsWith(damagedPrefix(file)) && !LOG_PARTS.some(part => name.endsWith(part)))
    .sort()
}

function removeDatabase(file: string): void {
  for (const part of ['', ...LOG_PARTS]) rmSync(file + part, { force: true })
}
