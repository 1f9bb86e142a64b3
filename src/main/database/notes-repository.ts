import type { Database } from 'better-sqlite3'
import type { ResolvedUiLanguage } from '#shared/i18n/translate'
import type { NoteColorTag } from '#shared/notes/colors'
import type { NoteAttachment, NoteEntry } from '#shared/notes/records'
import { NOTE_NOT_FOUND, WELCOME_NOTE_ID } from '#shared/notes/requests'
import { applicationLog } from '../base/log'
import type { DatabaseResolver } from './connection'
import { damageError } from './damage'
import { ListCache } from './list-cache'
import type { Logger } from './logger'
import { compareNotes } from './note-order'
import {
  type AttachmentRow,
  attachmentRowToEntry,
  insertNewAttachments,
  insertNote,
  moveAttachmentsWithText,
  type NoteRow,
  noteRowToEntry,
} from './note-rows'
import { deleteFts, emptyIndex, GrowingIndex, syncFts } from './notes-index'
import { type NoteSearchHit, type NoteSearchOptions, searchNotes } from './notes-search'
import { ReadableRows } from './readable-rows'
import type { ExpiredTrashItem, NoteChange, NotesStore } from './stores'
import { buildWelcomeNoteHtml } from './welcome-note'

export interface NotesRepositoryOptions {
  /** Language of the welcome note until `list` is first called. */
  interfaceLanguage?: () => ResolvedUiLanguage
  now?: () => Date
  logger?: Logger
}

/** A search waits for the index if no more notes than this are missing from it: that is hardly noticeable. */
const MAX_AWAITED_NOTES = 10

/** SQL condition for the ids in a JSON array, since SQLite limits the number of values in a statement. */
const IN_GIVEN_SESSIONS = 'session_id IN (SELECT value FROM json_each(?))'

/** Ids of the pinned notes in each in-memory database. Only demo notes can be pinned. */
const pinsOf = new WeakMap<Database, Set<string>>()

/**
 * Notes with their attachments, their trash and their search. Rows only: recordings and attachment files are
 * moved and deleted by the callers.
 */
export class NotesRepository implements NotesStore {
  private readonly interfaceLanguage: () => ResolvedUiLanguage
  private readonly logger: Logger
  private readonly now: () => Date
  private readonly readableNotes: ReadableRows
  private readonly readableAttachments: ReadableRows

  private readonly liveNotes = new ListCache<NoteEntry>({
    tables: ['notes', 'attachments'],
    key: 'session_id',
    idOf: ({ sessionId }) => sessionId,
    read: (_db, sessionIds) =>
      sessionIds
        ? this.readNotes(`WHERE deleted_at IS NULL AND ${IN_GIVEN_SESSIONS}`, [JSON.stringify(sessionIds)])
        : this.readLiveNotes(),
    compare: compareNotes,
  })

  // Stored for each database, since demo mode swaps it: the language of the last list, and the search index.
  private readonly listedLanguage = new WeakMap<Database, ResolvedUiLanguage>()
  private readonly searchIndexes = new WeakMap<Database, GrowingIndex>()

  constructor(
    private readonly resolveDb: DatabaseResolver,
    {
      interfaceLanguage = () => 'zh',
      now = () => new Date(),
      logger = applicationLog,
    }: NotesRepositoryOptions = {},
  ) {
    this.interfaceLanguage = interfaceLanguage
    this.now = now
    this.logger = logger
    this.readableNotes = new ReadableRows('notes', logger)
    this.readableAttachments = new ReadableRows('attachments', logger)
  }

  list(language = this.currentLanguage()): NoteEntry[] {
    const db = this.resolveDb()
    if (!this.listedLanguage.has(db)) this.seedWelcomeNoteIfEmpty(language)
    if (this.listedLanguage.get(db) !== language) this.refreshWelcomeNote(language)
    this.listedLanguage.set(db, language)

    const notes = this.liveNotes.get(db)
    const pins = pinsOf.get(db)
    if (!pins) return notes
    return notes
      .map(note => (pins.has(note.sessionId) ? { ...note, isPinned: true } : note))
      .sort(compareNotes)
  }

  findById(sessionId: string): NoteEntry | null {
    const [note] = this.readNotes('WHERE session_id = ? AND deleted_at IS NULL', [sessionId])
    if (!note) return null
    return pinsOf.get(this.resolveDb())?.has(sessionId) ? { ...note, isPinned: true } : note
  }

  storedIds(): string[] {
    return this.resolveDb().prepare<[], string>('SELECT session_id FROM notes').pluck().all()
  }

  /**
   * Adds the note, or replaces the one with the same id, whose creation time and folder are kept. A note in
   * the trash stays there.
   */
  append(note: NoteEntry): NoteEntry[] {
    this.inTransaction(db => {
      insertNote(
        db,
        note,
        `DO UPDATE SET updated_at = excluded.updated_at, raw_text = excluded.raw_text,
           final_text = excluded.final_text, has_audio = excluded.has_audio, color_tag = excluded.color_tag`,
      )
      syncFts(db, note.sessionId, note.finalText)
      insertNewAttachments(db, note.sessionId, note.attachments)
    })
    return this.list()
  }

  remove(sessionId: string): NoteEntry[] {
    this.hardDelete(sessionId)
    return this.list()
  }

  updateAudioFlag(sessionId: string, hasAudio: boolean): void {
    this.run('UPDATE notes SET has_audio = ? WHERE session_id = ?', hasAudio ? 1 : 0, sessionId)
  }

  updateColor(sessionId: string, colorTag: NoteColorTag): void {
    this.run('UPDATE notes SET color_tag = ? WHERE session_id = ?', colorTag, sessionId)
  }

  updateText(sessionId: string, finalText: string): void {
    this.inTransaction(db => {
      const time = this.nowIso()
      moveAttachmentsWithText(db, { sessionId, finalText, time })
      const { changes } = db
        .prepare('UPDATE notes SET final_text = ?, updated_at = ? WHERE session_id = ?')
        .run(finalText, time, sessionId)
      if (changes === 0) throw new Error(NOTE_NOT_FOUND)
      // Leave the indexing to the next search: a long note is saved again and again while the user writes.
      deleteFts(db, sessionId)
      this.searchIndexes.get(db)?.unindexed.add(sessionId)
    })
  }

  updateFolder(sessionId: string, folderId: string | null): void {
    this.run('UPDATE notes SET folder_id = ? WHERE session_id = ?', folderId, sessionId)
  }

  change(sessionId: string, decide: (note: NoteEntry) => NoteChange): NoteEntry | null {
    return this.inTransaction(() => {
      const note = this.findById(sessionId)
      if (!note) return null
      const { finalText, colorTag, folderId } = decide(note)
      if (finalText !== undefined) this.updateText(sessionId, finalText)
      if (colorTag !== undefined) this.updateColor(sessionId, colorTag)
      if (folderId !== undefined) this.updateFolder(sessionId, folderId)
      return this.findById(sessionId)
    })
  }

  clear(): void {
    this.inTransaction(db => {
      db.exec('DELETE FROM notes; DELETE FROM note_fts_rows')
      emptyIndex(db)
    })
  }

  /** Finds all matching notes, even if the search index is incomplete, and completes it in the background. */
  async searchNotes(query: string, options?: NoteSearchOptions): Promise<NoteSearchHit[]> {
    const db = this.resolveDb()
    const index = this.searchIndexes.get(db) ?? new GrowingIndex(db, this.logger)
    this.searchIndexes.set(db, index)
    const isComplete = index.grow()
    if (index.unindexed.size <= MAX_AWAITED_NOTES) await isComplete
    return searchNotes(db, index.unindexed, query, options)
  }

  // --- Notes in the trash ----------------------------------------------------------------------------------

  /** Notes in the trash, the most recently deleted first, with all their attachments. */
  listDeleted(): NoteEntry[] {
    return this.readNotes('WHERE deleted_at IS NOT NULL ORDER BY deleted_at DESC', [], {
      includeDeleted: true,
    })
  }

  countDeleted(): number {
    const count = this.resolveDb().prepare('SELECT COUNT(*) FROM notes WHERE deleted_at IS NOT NULL')
    return count.pluck().get() as number
  }

  /**
   * Moves a note to the trash with its recording and attachments. If the recording is already in the trash,
   * it belongs to the note again and is restored with it.
   */
  softDelete(sessionId: string, time = this.nowIso()): void {
    this.inTransaction(db => {
      db.prepare(
        `UPDATE notes SET
           has_audio = has_audio OR (deleted_at IS NULL AND recording_deleted_at IS NOT NULL),
           deleted_at = ?,
           recording_deleted_at = ?
         WHERE session_id = ?`,
      ).run(time, time, sessionId)
      db.prepare('UPDATE attachments SET deleted_at = ? WHERE session_id = ? AND deleted_at IS NULL').run(
        time,
        sessionId,
      )
    })
  }

  /**
   * Restores a note from the trash, with its recording and the attachments that were deleted with it. If its
   * folder no longer exists, the note has none.
   */
  restore(sessionId: string): void {
    this.inTransaction(db => {
      db.prepare(
        `UPDATE attachments SET deleted_at = NULL FROM notes
         WHERE notes.session_id = attachments.session_id AND notes.session_id = ?
           AND (attachments.deleted_at >= notes.deleted_at OR instr(final_text, id) > 0)`,
      ).run(sessionId)
      db.prepare(
        `UPDATE notes SET
           deleted_at = NULL,
           recording_deleted_at = NULL,
           folder_id = (SELECT id FROM folders WHERE id = notes.folder_id)
         WHERE session_id = ?`,
      ).run(sessionId)
    })
  }

  softDeleteRecording(sessionId: string, time = this.nowIso()): void {
    this.run('UPDATE notes SET recording_deleted_at = ?, has_audio = 0 WHERE session_id = ?', time, sessionId)
  }

  restoreRecording(sessionId: string): void {
    this.run('UPDATE notes SET recording_deleted_at = NULL, has_audio = 1 WHERE session_id = ?', sessionId)
  }

  /** Called after the recording was permanently deleted: the note and the trash no longer show it. */
  forgetRecording(sessionId: string): void {
    this.run('UPDATE notes SET recording_deleted_at = NULL, has_audio = 0 WHERE session_id = ?', sessionId)
  }

  /**
   * Replaces later times of deletion by `latest`. Notes and recordings deleted while the clock was ahead
   * would otherwise stay in the trash for too long.
   */
  limitTrashTimes(latest: string): void {
    this.run('UPDATE notes SET deleted_at = ? WHERE deleted_at > ?', latest, latest)
    this.run('UPDATE notes SET recording_deleted_at = ? WHERE recording_deleted_at > ?', latest, latest)
  }

  listExpired(cutOff: string): ExpiredTrashItem[] {
    return this.resolveDb()
      .prepare<[string], ExpiredTrashItem>(
        'SELECT session_id AS sessionId, deleted_at AS deletedAt FROM notes WHERE deleted_at < ?',
      )
      .all(cutOff)
  }

  /** Notes outside the trash whose recording was moved to the trash before the cut-off. */
  listRecordingExpired(cutOff: string): ExpiredTrashItem[] {
    return this.resolveDb()
      .prepare<[string], ExpiredTrashItem>(
        `SELECT session_id AS sessionId, recording_deleted_at AS deletedAt FROM notes
         WHERE deleted_at IS NULL AND recording_deleted_at < ?`,
      )
      .all(cutOff)
  }

  hardDelete(sessionId: string): { attachmentIds: string[] } {
    return this.inTransaction(db => {
      const attachmentIds = db
        .prepare<[string], string>('SELECT id FROM attachments WHERE session_id = ?')
        .pluck()
        .all(sessionId)
      db.prepare('DELETE FROM notes WHERE session_id = ?').run(sessionId)
      deleteFts(db, sessionId)
      return { attachmentIds }
    })
  }

  /** Ids of all notes in the trash, including unreadable ones. */
  trashedIds(): string[] {
    return this.resolveDb()
      .prepare<[], string>('SELECT session_id FROM notes WHERE deleted_at IS NOT NULL')
      .pluck()
      .all()
  }

  /** Permanently deletes the notes in the trash, or those of them with the given ids. */
  emptyTrash(among = this.trashedIds()): { sessionIds: string[] } {
    return this.inTransaction(db => {
      const sessionIds = db
        .prepare<[string], string>(
          `DELETE FROM notes WHERE deleted_at IS NOT NULL AND ${IN_GIVEN_SESSIONS} RETURNING session_id`,
        )
        .pluck()
        .all(JSON.stringify(among))
      for (const sessionId of sessionIds) deleteFts(db, sessionId)
      return { sessionIds }
    })
  }

  // --- The welcome note of a new user ----------------------------------------------------------------------

  /** Adds the welcome note, unless it exists already, even if only in the trash. */
  seedWelcomeNote(language = this.currentLanguage()): void {
    this.inTransaction(db => {
      const html = buildWelcomeNoteHtml(language)
      const { changes } = db
        .prepare(
          `INSERT INTO notes (session_id, created_at, final_text, has_audio) VALUES (?, ?, ?, 0)
           ON CONFLICT (session_id) DO NOTHING`,
        )
        .run(WELCOME_NOTE_ID, this.nowIso(), html)
      if (changes > 0) syncFts(db, WELCOME_NOTE_ID, html)
    })
  }

  /** Translates the welcome note into the interface language, unless the user has edited it. */
  refreshWelcomeNote(language: ResolvedUiLanguage): void {
    this.inTransaction(db => {
      const html = buildWelcomeNoteHtml(language)
      const { changes } = db
        .prepare(
          'UPDATE notes SET final_text = ? WHERE session_id = ? AND updated_at IS NULL AND final_text <> ?',
        )
        .run(html, WELCOME_NOTE_ID, html)
      if (changes > 0) syncFts(db, WELCOME_NOTE_ID, html)
    })
  }

  private seedWelcomeNoteIfEmpty(language: ResolvedUiLanguage): void {
    const anyNote = this.resolveDb().prepare('SELECT 1 FROM notes LIMIT 1').get()
    if (!anyNote) this.seedWelcomeNote(language)
  }

  // --- Pins in demo mode, and reading of rows --------------------------------------------------------------

  /** Pins a note in demo mode. Pins are only kept in memory, never in the database file. */
  pinInMemory(sessionId: string): void {
    const db = this.resolveDb()
    if (!db.memory) throw new Error('In-memory pins require an in-memory database')
    pinsOf.set(db, (pinsOf.get(db) ?? new Set()).add(sessionId))
  }

  private readLiveNotes(): NoteEntry[] {
    const rows = this.readRows('NOT INDEXED WHERE deleted_at IS NULL')
    // Compare the rows with the indexes: damage can make SQLite skip rows without an error, or return rows of
    // nulls where a part of the file was overwritten by zeros, or rows of another table.
    const ids = new Set(this.storedIds())
    const whole = rows.filter(row => typeof row.created_at === 'string' && ids.has(row.session_id))
    const indexed = this.resolveDb().prepare('SELECT COUNT(*) FROM notes WHERE deleted_at IS NULL')
    if (whole.length < (indexed.pluck().get() as number)) throw damageError('some notes are hidden')
    return this.entriesOf(rows)
  }

  private readNotes(
    selection: string,
    values: string[],
    attachmentOptions?: { includeDeleted: boolean },
  ): NoteEntry[] {
    return this.entriesOf(this.readRows(selection, values), attachmentOptions)
  }

  private readRows(selection: string, values: string[] = []): NoteRow[] {
    return this.resolveDb()
      .prepare<string[], NoteRow>(`SELECT * FROM notes ${selection}`)
      .all(...values)
  }

  private entriesOf(rows: NoteRow[], attachmentOptions?: { includeDeleted: boolean }): NoteEntry[] {
    const attachments = this.fetchAttachmentsForSessions(
      rows.map(row => row.session_id),
      attachmentOptions,
    )
    return rows.flatMap(row => {
      const id = row.session_id
      return this.readableNotes.read(id, () => noteRowToEntry(row, attachments.get(id) ?? [])) ?? []
    })
  }

  private fetchAttachmentsForSessions(
    sessionIds: string[],
    { includeDeleted = false } = {},
  ): Map<string, NoteAttachment[]> {
    const rows = this.resolveDb()
      .prepare<[string], AttachmentRow>(
        `SELECT * FROM attachments WHERE ${IN_GIVEN_SESSIONS}
         ${includeDeleted ? '' : 'AND deleted_at IS NULL'} ORDER BY created_at`,
      )
      .all(JSON.stringify(sessionIds))
    const bySession = new Map<string, NoteAttachment[]>()
    for (const row of rows) {
      const attachment = this.readableAttachments.read(row.id, () => attachmentRowToEntry(row))
      if (!attachment) continue
      const siblings = bySession.get(row.session_id)
      if (siblings) siblings.push(attachment)
      else bySession.set(row.session_id, [attachment])
    }
    return bySession
  }

  private currentLanguage(): ResolvedUiLanguage {
    return this.listedLanguage.get(this.resolveDb()) ?? this.interfaceLanguage()
  }

  private nowIso(): string {
    return this.now().toISOString()
  }

  private run(sql: string, ...values: (string | number | null)[]): void {
    this.resolveDb()
      .prepare(sql)
      .run(...values)
  }

  private inTransaction<Result>(work: (db: Database) => Result): Result {
    const db = this.resolveDb()
    return db.transaction(() => work(db))()
  }
}
