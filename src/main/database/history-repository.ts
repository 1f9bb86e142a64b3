import { type HistoryEntry, historyEntrySchema } from '#shared/history/records'
import type { OutputMode } from '#shared/settings/vocabulary'
import { applicationLog } from '../base/log'
import type { DatabaseResolver } from './connection'
import { ListCache } from './list-cache'
import type { Logger } from './logger'
import { compareText } from './note-order'
import { ReadableRows } from './readable-rows'
import type { ExpiredTrashItem, HistoryStore } from './stores'

interface HistoryRow {
  session_id: string
  payload_json: string
}

/** SQL condition for the ids in a JSON array, since SQLite limits the number of values in a statement. */
const IN_GIVEN_SESSIONS = 'session_id IN (SELECT value FROM json_each(?))'

/** The dictation history with its trash. Rows only: recordings are moved and deleted by the callers. */
export class HistoryRepository implements HistoryStore {
  private readonly now: () => Date
  private readonly readable: ReadableRows
  private readonly liveEntries = new ListCache<HistoryEntry>({
    tables: ['history'],
    key: 'session_id',
    idOf: ({ sessionId }) => sessionId,
    read: (_db, sessionIds) =>
      sessionIds
        ? this.readEntries(`WHERE deleted_at IS NULL AND ${IN_GIVEN_SESSIONS}`, JSON.stringify(sessionIds))
        : this.readEntries('NOT INDEXED WHERE deleted_at IS NULL'),
    compare: (a, b) => compareText(b.createdAt, a.createdAt),
  })

  constructor(
    private readonly resolveDb: DatabaseResolver,
    { now = () => new Date(), logger = applicationLog }: { now?: () => Date; logger?: Logger } = {},
  ) {
    this.now = now
    this.readable = new ReadableRows('history', logger)
  }

  list(): HistoryEntry[] {
    return this.liveEntries.get(this.resolveDb())
  }

  storedIds(): string[] {
    return this.resolveDb().prepare<[], string>('SELECT session_id FROM history').pluck().all()
  }

  /** History entries in the trash, the most recently deleted first. */
  listDeleted(): HistoryEntry[] {
    return this.readEntries('WHERE deleted_at IS NOT NULL ORDER BY deleted_at DESC')
  }

  countDeleted(): number {
    const count = this.resolveDb().prepare('SELECT COUNT(*) FROM history WHERE deleted_at IS NOT NULL')
    return count.pluck().get() as number
  }

  /** Adds a history entry. One with the same id is replaced, and leaves the trash. */
  append(entry: HistoryEntry): HistoryEntry[] {
    this.run(
      `INSERT INTO history (session_id, created_at, payload_json) VALUES (?, ?, ?)
       ON CONFLICT (session_id) DO UPDATE SET
         created_at = excluded.created_at, payload_json = excluded.payload_json, deleted_at = NULL`,
      entry.sessionId,
      entry.createdAt,
      JSON.stringify(entry),
    )
    return this.list()
  }

  remove(sessionId: string): HistoryEntry[] {
    this.hardDelete(sessionId)
    return this.list()
  }

  softDelete(sessionId: string, time = this.now().toISOString()): void {
    this.run('UPDATE history SET deleted_at = ? WHERE session_id = ?', time, sessionId)
  }

  restore(sessionId: string): void {
    this.run('UPDATE history SET deleted_at = NULL WHERE session_id = ?', sessionId)
  }

  /**
   * Replaces later times of deletion by `latest`. Entries deleted while the clock was ahead would otherwise
   * stay in the trash for too long.
   */
  limitTrashTimes(latest: string): void {
    this.run('UPDATE history SET deleted_at = ? WHERE deleted_at > ?', latest, latest)
  }

  listExpired(cutOff: string): ExpiredTrashItem[] {
    return this.resolveDb()
      .prepare<[string], ExpiredTrashItem>(
        'SELECT session_id AS sessionId, deleted_at AS deletedAt FROM history WHERE deleted_at < ?',
      )
      .all(cutOff)
  }

  hardDelete(sessionId: string): void {
    this.run('DELETE FROM history WHERE session_id = ?', sessionId)
  }

  /** Ids of all history entries in the trash, including unreadable ones. */
  trashedIds(): string[] {
    return this.resolveDb()
      .prepare<[], string>('SELECT session_id FROM history WHERE deleted_at IS NOT NULL')
      .pluck()
      .all()
  }

  /** Permanently deletes the history entries in the trash, or those of them with the given ids. */
  emptyTrash(among = this.trashedIds()): { sessionIds: string[] } {
    const sessionIds = this.resolveDb()
      .prepare<[string], string>(
        `DELETE FROM history WHERE deleted_at IS NOT NULL AND ${IN_GIVEN_SESSIONS} RETURNING session_id`,
      )
      .pluck()
      .all(JSON.stringify(among))
    return { sessionIds }
  }

  updateAudioFlag(sessionId: string, hasAudio: boolean): void {
    this.update(sessionId, { hasAudio })
  }

  updateText(sessionId: string, finalText: string, outputMode?: OutputMode): void {
    this.update(sessionId, {
      finalText,
      deliveredText: undefined,
      corrected: true,
      correctionFailed: false,
      ...(outputMode && { outputMode }),
    })
  }

  clear(): void {
    this.run('DELETE FROM history')
  }

  private update(sessionId: string, changes: Partial<HistoryEntry>): void {
    const db = this.resolveDb()
    db.transaction(() => {
      const [entry] = this.readEntries('WHERE session_id = ?', sessionId)
      if (!entry) return
      db.prepare('UPDATE history SET payload_json = ? WHERE session_id = ?').run(
        JSON.stringify({ ...entry, ...changes }),
        sessionId,
      )
    })()
  }

  private readEntries(selection: string, ...values: string[]): HistoryEntry[] {
    return this.resolveDb()
      .prepare<string[], HistoryRow>(`SELECT session_id, payload_json FROM history ${selection}`)
      .all(...values)
      .flatMap(row => {
        const parse = () => historyEntrySchema.parse(JSON.parse(row.payload_json))
        return this.readable.read(row.session_id, parse) ?? []
      })
  }

  private run(sql: string, ...values: string[]): void {
    this.resolveDb()
      .prepare(sql)
      .run(...values)
  }
}
