import { setTimeout as delay } from 'node:timers/promises'
import type { Database } from 'better-sqlite3'
import { htmlToPlainText } from '#shared/text/html-to-text'
import { isOverwrittenInIndex, overwriteInIndex } from './deleted-texts'
import type { Logger } from './logger'
import { makeRoomInLog } from './write-ahead-log'

/** Shortest term that a full-text query can find: the index stores texts as sequences of three characters. */
export const FTS_MIN_TOKEN_CHARS = 3

/**
 * Added to the end of every indexed text, so that even the last character of a note begins an indexed
 * sequence. The mark is such a sequence itself: a search for it finds all rows that have it.
 */
export const END_MARK = '\u0003'.repeat(FTS_MIN_TOKEN_CHARS)

/**
 * Time for which notes are indexed before there is a pause, so that a dictation isn't delayed. Each step
 * takes longer than this, because the new entries have to be written and merged into the index, too.
 */
const SLICE_MS = 1
const PAUSE_MS = 5
/** Pause before the next attempt when the write-ahead log can't be emptied. */
const LONG_PAUSE_MS = 10_000

/**
 * Index pages that are merged in each step, which is enough to keep up. SQLite's automatic merge does nothing
 * for a while and then merges hundreds of pages at once.
 */
const MERGED_PAGES = 60
const USUAL_AUTOMERGE = 4

/**
 * Adds the text of a note to the search index, or replaces it. Must run inside the caller's transaction: with
 * a transaction for each note, SQLite would write out the whole index each time.
 */
export function syncFts(db: Database, sessionId: string, html: string): void {
  // Use a new row id: with `secure-delete`, one that this transaction has deleted would damage the index.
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

/**
 * Removes a note from the search index. The same transaction must not add another text afterwards: it could
 * get the deleted row id, which damages the index, see `syncFts`.
 */
export function deleteFts(db: Database, sessionId: string): void {
  db.prepare('DELETE FROM notes_fts WHERE rowid = ?').run(ftsRowid(db, sessionId))
  db.prepare('DELETE FROM note_fts_rows WHERE session_id = ?').run(sessionId)
}

/** Empties the search index by creating it anew, which is a hundred times faster than deleting its rows. */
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

/**
 * Adds missing notes to the search index, a few at a time. Until that is done, searches have to read the
 * notes in `unindexed` themselves.
 */
export class GrowingIndex {
  /** Ids of notes that are missing from the index, or were indexed by an earlier version in another form. */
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

  /**
   * Indexes the missing notes. Resolves when none are left, when it has failed or the connection is closed,
   * and at once if an earlier call is still running.
   */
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
