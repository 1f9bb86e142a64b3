import Sqlite from 'better-sqlite3'
import { NOTE_NOT_FOUND } from '#shared/notes/requests'

/** Creates the error that SQLite throws for a damaged file, for damage that it doesn't notice itself. */
export function damageError(message: string): Error {
  return new Sqlite.SqliteError(message, 'SQLITE_CORRUPT')
}

/** Whether the error alone proves that a database file is damaged. */
export function isDamageError(error: unknown): boolean {
  if (!(error instanceof Sqlite.SqliteError)) return false
  // For a damaged full-text table or schema, only the message of the error tells of the damage, not its code.
  return (
    /^SQLITE_(CORRUPT|NOTADB|IOERR_(READ|SHORT_READ|CORRUPTFS))/.test(error.code) ||
    /malformed|vtable constructor failed|invalid fts5 file format|no such table: notes$/.test(error.message)
  )
}

/** Whether an operation failed because the file is damaged. In doubt, SQLite's integrity check decides. */
export function comesFromDamage(error: unknown, file: string): boolean {
  return isDamageError(error) || (canComeFromDamage(error) && !isWhole(file))
}

/**
 * Whether an error that looks like a wrong query could come from damage: the search index refuses a new row
 * as a duplicate, an overwritten length exceeds the memory, a table is unknown, or an index doesn't find a
 * note.
 */
function canComeFromDamage(error: unknown): boolean {
  if (error instanceof Sqlite.SqliteError) return /^SQLITE_(CONSTRAINT|ERROR|NOMEM|TOOBIG)/.test(error.code)
  return error instanceof Error && error.message === NOTE_NOT_FOUND
}

function isWhole(file: string): boolean {
  // Use a new connection: the one that failed may still have undamaged pages in its cache.
  const db = new Sqlite(file, { readonly: true })
  try {
    return db.pragma('integrity_check(1)', { simple: true }) === 'ok'
  } catch {
    // If the integrity check itself fails, the file is damaged, too.
    return false
  } finally {
    db.close()
  }
}
