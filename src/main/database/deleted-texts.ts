// What is deleted for good must not stay readable in the file. SQLite only marks its place as free unless it is told to
// overwrite it, and the search index has to be told on its own.
import type { Database } from 'better-sqlite3'

/** Stored in the index, and lost with it. For one that has never deleted anything otherwise. */
export function overwriteInIndex(db: Database): void {
  db.exec(`INSERT INTO notes_fts (notes_fts, rank) VALUES ('secure-delete', 1)`)
}

export function isOverwrittenInIndex(db: Database): boolean {
  return db.prepare(`SELECT 1 FROM notes_fts_config WHERE k = 'secure-delete' AND v = 1`).get() !== undefined
}

/** Earlier versions left in the file what they deleted. Writes all of it anew, once. */
export function eraseFormerTexts(db: Database): void {
  if (isOverwrittenInIndex(db)) return
  db.exec(`INSERT INTO notes_fts (notes_fts) VALUES ('rebuild')`)
  db.exec('VACUUM')
  // Last of all: it also tells that this is done.
  overwriteInIndex(db)
}
