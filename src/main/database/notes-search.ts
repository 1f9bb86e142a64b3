import type { Database } from 'better-sqlite3'
import { htmlToPlainText } from '#shared/text/html'

export interface NoteSearchHit {
  sessionId: string
  /** Lower is better. */
  rank: number
}

export interface NoteSearchOptions {
  includeTrash?: boolean
  limit?: number
}

/** The index knows texts by their sequences of three characters: a shorter term isn't one of them. */
const FTS_MIN_TOKEN_CHARS = 3

/**
 * Stands behind every indexed text. With it even the last character of a note begins an indexed sequence, and
 * the mark, being such a sequence itself, finds all rows that have it.
 */
const END_MARK = '\u0003'.repeat(FTS_MIN_TOKEN_CHARS)

/**
 * Writes the index row of a note. It keeps its place when there is one. Runs inside the caller's transaction: one
 * of its own would make SQLite write out the whole index after each note.
 */
export function syncFts(db: Database, sessionId: string, html: string): void {
  const rowid = ftsRowid(db, sessionId)
  if (rowid !== null) db.prepare('DELETE FROM notes_fts WHERE rowid = ?').run(rowid)
  const { lastInsertRowid } = db
    .prepare('INSERT INTO notes_fts (rowid, plain_text, session_id) VALUES (?, ?, ?)')
    .run(rowid, htmlToPlainText(html) + END_MARK, sessionId)
  db.prepare('INSERT OR REPLACE INTO note_fts_rows (session_id, fts_rowid) VALUES (?, ?)').run(
    sessionId,
    lastInsertRowid,
  )
}

export function deleteFts(db: Database, sessionId: string): void {
  db.prepare('DELETE FROM notes_fts WHERE rowid = ?').run(ftsRowid(db, sessionId))
  db.prepare('DELETE FROM note_fts_rows WHERE session_id = ?').run(sessionId)
}

function ftsRowid(db: Database, sessionId: string): number | null {
  const find = db.prepare<[string], number>('SELECT fts_rowid FROM note_fts_rows WHERE session_id = ?')
  return find.pluck().get(sessionId) ?? null
}

/** Indexes the notes that were stored without an index row, or with one of an earlier form. */
export function ensureFtsReady(db: Database): void {
  db.exec(
    'CREATE VIRTUAL TABLE IF NOT EXISTS temp.notes_fts_sequences USING fts5vocab (main, notes_fts, instance)',
  )
  const missing = db
    .prepare<[string], { session_id: string; final_text: string }>(
      `SELECT session_id, final_text FROM notes WHERE NOT EXISTS (
         SELECT 1 FROM note_fts_rows
         WHERE note_fts_rows.session_id = notes.session_id
           AND fts_rowid IN (SELECT rowid FROM notes_fts WHERE notes_fts MATCH ?)
       )`,
    )
    .all(quoted(END_MARK))
  db.transaction(() => {
    for (const note of missing) syncFts(db, note.session_id, note.final_text)
  })()
}

/** The notes that hold every word of the query. `ensureFtsReady` must have run on the connection. */
export function searchNotes(
  db: Database,
  query: string,
  { includeTrash = false, limit }: NoteSearchOptions = {},
): NoteSearchHit[] {
  const terms = query.split(/\s+/).filter(Boolean)
  if (terms.length === 0) return []
  const ranked = terms.every(term => [...term].length >= FTS_MIN_TOKEN_CHARS)
  const conditions = ranked
    ? [{ sql: 'notes_fts MATCH ?', values: [terms.map(quoted).join(' ')] }]
    : terms.map(substringCondition)
  // CROSS JOIN keeps this order: SQLite would rather read all notes first.
  const hits = db
    .prepare<unknown[], NoteSearchHit>(
      `SELECT notes.session_id AS sessionId, ${ranked ? 'bm25(notes_fts)' : '0'} AS rank
       FROM notes_fts
       CROSS JOIN note_fts_rows ON note_fts_rows.fts_rowid = notes_fts.rowid
       CROSS JOIN notes ON notes.session_id = note_fts_rows.session_id
       WHERE ${conditions.map(condition => condition.sql).join(' AND ')}
       ${includeTrash ? '' : 'AND notes.deleted_at IS NULL'}
       ${ranked ? 'ORDER BY rank' : ''}
       LIMIT ?`,
    )
    .all(
      ...conditions.flatMap(condition => condition.values),
      limit === undefined ? -1 : Math.min(Math.max(limit, 1), 1000),
    )
  return ranked ? hits : hits.map(({ sessionId }, rank) => ({ sessionId, rank }))
}

/**
 * A short word without letter case (Chinese, an emoji) is looked up as the beginning of indexed sequences, which
 * is a hundred times faster than reading all notes. Latin letters begin so many of them that reading is faster.
 */
function substringCondition(term: string): { sql: string; values: string[] } {
  if ([...term].length < FTS_MIN_TOKEN_CHARS && /^[^\p{ASCII}\p{Cased}]+$/u.test(term)) {
    return {
      sql: 'notes_fts.rowid IN (SELECT doc FROM temp.notes_fts_sequences WHERE term >= ? AND term < ?)',
      values: [term, `${term}\u{10ffff}`],
    }
  }
  return {
    sql: "notes_fts.plain_text LIKE ? ESCAPE '\\'",
    values: [`%${term.replace(/[\\%_]/g, '\\$&')}%`],
  }
}

function quoted(term: string): string {
  return `"${term.replaceAll('"', '""')}"`
}
