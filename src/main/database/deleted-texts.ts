// Permanently deleted texts must not stay readable in the database file. By default, SQLite only marks their
// space as free. The pragma `secure_delete` makes it overwrite them, and the search index needs a setting of
// its own.
import type { Database } from 'better-sqlite3'

/**
 * Makes the search index overwrite texts that are deleted from now on. The setting is stored in the index,
 * where it also says that no texts deleted earlier are left: only for a new or cleaned index.
 */
export function overwriteInIndex(db: Database): void {
  db.exec(`INSERT INTO notes_fts (notes_fts, rank) VALUES ('secure-delete', 1)`)
}

export function isOverwrittenInIndex(db: Database): boolean {
  return db.prepare(`SELECT 1 FROM notes_fts_config WHERE k = 'secure-delete' AND v = 1`).get() !== undefined
}

/** Removes deleted texts that earlier versions left in the file, by rewriting all of it. Runs only once. */
export function eraseFormerTexts(db: Database): void {
  if (isOverwrittenInIndex(db)) return
  db.exec(`INSERT INTO notes_fts (notes_fts) VALUES ('rebuild')`)
  db.exec('VACUUM')
  // Change the setting of the index last, because it also marks the clean-up as done.
  overwriteInIndex(db)
}
