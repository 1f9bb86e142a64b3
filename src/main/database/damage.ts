import Sqlite from 'better-sqlite3'
import { NOTE_NOT_FOUND } from '#shared/notes/requests'

/** For damage that SQLite doesn't notice by itself. */
export function damageError(message: string): Error {
  return new Sqlite.SqliteError(message, 'SQLITE_CORRUPT')
}

/** Whether the error says that a database isn't as it was written. */
export function tellsOfDamage(error: unknown): boolean {
  if (!(error instanceof Sqlite.SqliteError)) return false
  // A full-text table that can't even be opened says so in words.
  return (
    /^SQLITE_(CORRUPT|NOTADB|IOERR_(READ|SHORT_READ|CORRUPTFS))/.test(error.code) ||
    /malformed|vtable constructor failed|invalid fts5 file format|no such table: notes$/.test(error.message)
  )
}

/** Whether an operation on the file failed since that is damaged. In doubt the whole file is checked. */
export function comesFromDamage(error: unknown, file: string): boolean {
  return tellsOfDamage(error) || (canComeFromDamage(error) && !isWhole(file))
}

/**
 * Damage can look like a wrong request: the search index refuses a row that it takes for one it has, a length that was
 * overwritten is more than the memory holds, a table is unknown, an index doesn't lead to a note.
 */
function canComeFromDamage(error: unknown): boolean {
  if (error instanceof Sqlite.SqliteError) return /^SQLITE_(CONSTRAINT|ERROR|NOMEM|TOOBIG)/.test(error.code)
  return error instanceof Error && error.message === NOTE_NOT_FOUND
}

function isWhole(file: string): boolean {
  // A connection of its own: the one that failed may still remember pages as they were.
  const db = new Sqlite(file, { readonly: true })
  try {
    return db.pragma('integrity_check(1)', { simple: true }) === 'ok'
  } catch {
    // Some damage ends the check itself.
    return false
  } finally {
    db.close()
  }
}
