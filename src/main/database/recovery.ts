import { copyFileSync, existsSync, readdirSync, renameSync, rmSync, writeFileSync } from 'node:fs'
import path from 'node:path'
import { tellsOfDamage } from './damage'
import { type SavedRows, saveReadableRows } from './readable-copy'
import { graftSchema, hasWholeSchema } from './schema-graft'

/** What was saved of a damaged database. */
export interface Recovery extends SavedRows {
  /** Where the damaged file lies now, as it was, if rows were lost. */
  damagedFile: string
}

/** What SQLite keeps beside a file. */
const LOG_PARTS = ['-wal', '-shm', '-journal']

/**
 * Puts a database with every row that can still be read in the place of a damaged one, which stays beside it when it
 * may have more. No connection may be open.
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
  // All that the new one lacks is what the user has deleted.
  if (!saved.lostRows) removeDatabase(damagedFile)
  return { damagedFile, ...saved }
}

/**
 * Ends a recovery wherever it was interrupted, also by the end of the process. The damaged file is moved away only when
 * the new one is complete: where it is missing, the new one takes its place. Tells whether it did.
 */
export function finishRecovery(file: string): boolean {
  const { copy, recovered } = workFiles(file)
  const isComplete = !existsSync(file) && existsSync(recovered)
  if (isComplete) {
    // Else SQLite would take the log of the damaged file for that of the new one.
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
  // Perhaps only the names of the tables are damaged, or some of them.
  startAnew()
  graftSchema(copy)
  try {
    return saveReadableRows(copy, recovered)
  } catch (error) {
    if (!tellsOfDamage(error)) throw error
    removeDatabase(recovered)
    // SQLite takes it for a new database.
    writeFileSync(recovered, '')
    return { lostRows: true, notes: 0, historyEntries: 0 }
  }
}

/** False when the user begins anew. */
export function hasRows({ notes, historyEntries }: SavedRows): boolean {
  return notes + historyEntries > 0
}

export function hasDamagedCopy(file: string): boolean {
  return damagedFiles(file).length > 0
}

const damagedPrefix = (file: string) => `${file}.damaged-`

/** The last one damaged comes last. */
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
