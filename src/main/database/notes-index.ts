import { setTimeout as delay } from 'node:timers/promises'
import type { Database } from 'better-sqlite3'
import { htmlToPlainText } from '#shared/text/html-to-text'
import { isOverwrittenInIndex, overwriteInIndex } from './deleted-texts'
import type { Logger } from './logger'
import { makeRoomInLog } from './write-ahead-log'

/** The index knows texts by their sequences of three characters: a shorter term isn't one of them. */
export const FTS_MIN_TOKEN_CHARS = 3

/**
 * Stands behind every indexed text. With it even the last character of a note begins an indexed sequence, and
 * the mark, being such a sequence itself, finds all rows that have it.
 */
export const END_MARK = '\u0003'.repeat(FTS_MIN_TOKEN_CHARS)

/**
 * A dictation must not notice that an index grows. Each slice takes longer than this: writing it out, and merging it
 * into what is there, comes on top.
 */
const SLICE_MS = 1
const PAUSE_MS = 5
/** Until the next try to write where the log can't be emptied. */
const LONG_PAUSE_MS = 10_000

/** Left to itself, SQLite merges nothing for a while and then hundreds of pages at once. So many in each slice keep up. */
const MERGED_PAGES = 60
const USUAL_AUTOMERGE = 4

/**
 * Writes the index row of a note. Runs inside the caller's transaction: one of its own would make SQLite write out the
 * whole index after each note.
 */
export function syncFts(db: Database, sessionId: string, html: string): void {
  // An index that overwrites what it deletes is damaged by a row that comes back in the same transaction.
  const rowid = db.prepare('SELECT IFNULL(MAX(id), 0) + 1 FROM notes_fts_content').pluck().get()
  db.prepare('DELETE FROM notes_fts WHERE rowid = ?').run(ftsRowid(db, sessionId))
  db.prepare('INSERT INTO notes_fts (rowid, plain_text, session_id) VALUES (?, ?, ?)').run(
    rowid,
    htmlToPlainText(html) + END_MARK,
    sessionId,
  )
  db.prepare('INSERT OR REPLACE INTO note_fts_rows (session_id, fts_rowid) VALUES (?, ?)').run(
    sessionId,
    rowid,
  )
}

/** No text may be indexed after it in the same transaction: it could get the place of this one, see `syncFts`. */
export function deleteFts(db: Database, sessionId: string): void {
  db.prepare('DELETE FROM notes_fts WHERE rowid = ?').run(ftsRowid(db, sessionId))
  db.prepare('DELETE FROM note_fts_rows WHERE session_id = ?').run(sessionId)
}

/** SQLite would take each text out of the index by itself, which takes a hundred times as long. */
export function emptyIndex(db: Database): void {
  const definition = db
    .prepare<[], string>(`SELECT sql FROM sqlite_master WHERE name = 'notes_fts'`)
    .pluck()
    .get()!
  const isOverwritten = isOverwrittenInIndex(db)
  db.exec('DROP TABLE notes_fts')
  db.exec(definition)
  if (isOverwritten) overwriteInIndex(db)
}

function ftsRowid(db: Database, sessionId: string): number | null {
  const find = db.prepare<[string], number>('SELECT fts_rowid FROM note_fts_rows WHERE session_id = ?')
  return find.pluck().get(sessionId) ?? null
}

/** Brings the index of a connection up to date, bit by bit. Until then `unindexed` has to be searched without it. */
export class GrowingIndex {
  /** Notes that were stored without an index row, or with one of an earlier form. */
  readonly unindexed: Set<string>
  private isGrowing = false

  constructor(
    private readonly db: Database,
    private readonly logger: Logger,
  ) {
    db.exec(
      'CREATE VIRTUAL TABLE IF NOT EXISTS temp.notes_fts_sequences USING fts5vocab (main, notes_fts, instance)',
    )
    const unindexed = db
      .prepare<[string], string>(
        `SELECT session_id FROM notes WHERE NOT EXISTS (
           SELECT 1 FROM note_fts_rows
           WHERE note_fts_rows.session_id = notes.session_id
             AND fts_rowid IN (SELECT rowid FROM notes_fts WHERE notes_fts MATCH ?)
         )`,
      )
      .pluck()
      .all(`"${END_MARK}"`)
    this.unindexed = new Set(unindexed)
  }

  /** Ends when nothing is left to do, or with the connection. */
  async grow(): Promise<void> {
    if (this.isGrowing) return
    this.isGrowing = true
    try {
      while (this.unindexed.size > 0) {
        const hasRoom = await makeRoomInLog(this.db)
        await delay(hasRoom ? PAUSE_MS : LONG_PAUSE_MS, undefined, { ref: false })
        if (!this.db.open) return
        if (hasRoom) this.indexSome()
      }
    } catch (error) {
      this.logger.warn('[nuv][db] the search index could not be completed', error)
    } finally {
      this.isGrowing = false
    }
  }

  private indexSome(): void {
    const end = performance.now() + SLICE_MS
    const readText = this.db
      .prepare<[string], string>('SELECT CAST(final_text AS TEXT) FROM notes WHERE session_id = ?')
      .pluck()
    const tellIndex = (command: string, value: number) =>
      this.db.exec(`INSERT INTO notes_fts (notes_fts, rank) VALUES ('${command}', ${value})`)
    const indexed: string[] = []
    this.db.transaction(() => {
      tellIndex('automerge', 0)
      for (const sessionId of this.unindexed) {
        const html = readText.get(sessionId)
        if (html !== undefined) syncFts(this.db, sessionId, html)
        indexed.push(sessionId)
        if (performance.now() >= end) break
      }
      tellIndex('merge', MERGED_PAGES)
      tellIndex('automerge', USUAL_AUTOMERGE)
    })()
    for (const sessionId of indexed) this.unindexed.delete(sessionId)
  }
}
