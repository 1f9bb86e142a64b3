import type { Database } from 'better-sqlite3'
import type { PhrasePendingOp } from '#shared/phrases/records'
import type { DatabaseResolver } from './connection'
import type { PhraseGroupRow, PhraseRow, SyncedRow } from './phrase-rows'
import { clampSortOrder } from './phrases-order'
import type { RemotePhrase, RemotePhraseGroup } from './remote-phrases'

/** What to do with an edit that the server has refused: nothing, or send the row again as it is now. */
export type PushConflictOutcome = 'converged' | 'retry'

export interface PhrasesSyncMeta {
  /** The account whose phrases the tables hold. */
  account_email: string | null
  /** How far the server's changes have been read. */
  cursor: number
  last_synced_at: string | null
}

/**
 * SQL for the time of an edit: `@now`, but always later than the previous edit of the row, even if the clock
 * was set back. Otherwise the previous edit would win when the server sends it back.
 */
export const EDIT_TIME = `max(@now, ifnull(strftime('%Y-%m-%dT%H:%M:%fZ', updated_at, '+0.001 seconds'), updated_at))`

/**
 * Used instead of `@now` for edits that change only the order, the pin or the group. Their time is just after
 * the previous edit of the row, so they lose against any later edit from another computer: an order is soon
 * restored, a text isn't.
 */
export const JUST_AFTER_LAST_EDIT = ''

type RemoteRecord = Omit<RemotePhraseGroup, 'name'>

/** How records from the server are stored in one of the two tables. */
interface SyncedTable<Row extends SyncedRow, Remote extends RemoteRecord> {
  name: 'phrase_groups' | 'phrases'
  /** SQL that replaces the whole row, so that no edit stays pending. */
  insert: string
  toRow(remote: Remote): object
  sameContent(row: Row, remote: Remote): boolean
  /** SQL that clears the content of a deleted row. */
  erased: string
}

const GROUPS: SyncedTable<PhraseGroupRow, RemotePhraseGroup> = {
  name: 'phrase_groups',
  insert: `INSERT OR REPLACE INTO phrase_groups
    (id, name, sort_order, created_at, updated_at, deleted_at, version, seq)
    VALUES (@id, @name, @sort_order, @created_at, @updated_at, @deleted_at, @version, @seq)`,
  toRow: remote => ({ ...remote, sort_order: clampSortOrder(remote.sort_order) }),
  sameContent: (row, remote) => row.name === remote.name && row.sort_order === remote.sort_order,
  erased: "name = ''",
}

const PHRASES: SyncedTable<PhraseRow, RemotePhrase> = {
  name: 'phrases',
  insert: `INSERT OR REPLACE INTO phrases
    (id, group_id, text, shortcut, is_pinned, sort_order, created_at, updated_at, deleted_at, version, seq)
    VALUES (@id, @group_id, @text, @shortcut, @is_pinned, @sort_order, @created_at, @updated_at, @deleted_at,
      @version, @seq)`,
  toRow: remote => ({
    ...remote,
    sort_order: clampSortOrder(remote.sort_order),
    is_pinned: remote.is_pinned ? 1 : 0,
  }),
  sameContent: (row, remote) =>
    row.group_id === remote.group_id &&
    row.text === remote.text &&
    row.shortcut === remote.shortcut &&
    (row.is_pinned !== 0) === remote.is_pinned &&
    row.sort_order === remote.sort_order,
  erased: "text = '', shortcut = NULL",
}

/**
 * Merges the phrases on this computer with the records of the server. An edit that the server hasn't seen yet
 * is kept, unless the server has a newer one or has deleted the record.
 */
export class PhrasesMerge {
  constructor(
    protected readonly resolveDb: DatabaseResolver,
    protected readonly now = () => new Date(),
  ) {}

  // --- The account to which the phrases belong -------------------------------------------------------------

  /** Prepares the tables for an account. Returns true if it had to delete the phrases of another account. */
  ensureAccountScope(email: string | null): boolean {
    const account = accountOf(email)
    if (!account) return false
    const stored = this.readMeta().account_email
    if (stored === account) return false
    if (stored === null) {
      // Phrases that were created before the first sign-in go to the first account.
      this.writeMeta({ account_email: account })
      return false
    }
    this.inTransaction(() => {
      this.clearForLogout()
      this.writeMeta({ account_email: account })
    })
    return true
  }

  /**
   * Moves the phrases to a new account, which has none of them yet: all are sent as new ones. Phrases that
   * were deleted here are deleted there, too.
   */
  moveToAccount(email: string): void {
    this.inTransaction(db => {
      for (const { name } of [GROUPS, PHRASES]) {
        db.exec(
          `UPDATE ${name} SET version = NULL, seq = 0, pending_op = iif(deleted_at IS NULL, 'put', 'delete')`,
        )
      }
      this.writeMeta({ account_email: accountOf(email), cursor: 0, last_synced_at: null })
    })
  }

  /**
   * Runs one step of a synchronisation as a transaction. Throws if the tables no longer hold the phrases of
   * its account: a response can still arrive after the user has signed out.
   */
  forAccount<Result>(email: string, work: (phrases: this) => Result): Result {
    return this.inTransaction(() => {
      if (this.readMeta().account_email !== accountOf(email)) throw new Error('phrases_account_changed')
      return work(this)
    })
  }

  clearForLogout(): void {
    this.inTransaction(db => {
      db.exec('DELETE FROM phrases; DELETE FROM phrase_groups; DELETE FROM phrases_sync_meta')
    })
  }

  markSyncCompleted(time = this.now().toISOString()): void {
    this.inTransaction(db => {
      // Forget phrases that were deleted before the server confirmed them. If the server had received them,
      // it would have sent them back by now, so it doesn't need to know of the deletion.
      const unknown = "pending_op = 'delete' AND version IS NULL"
      db.exec(`DELETE FROM phrases WHERE ${unknown}; DELETE FROM phrase_groups WHERE ${unknown}`)
      this.writeMeta({ last_synced_at: time })
    })
  }

  /** Marks all edits as synchronised. For demo phrases, which are never sent. */
  acknowledgeInMemoryChanges(): void {
    this.inTransaction(db => {
      if (!db.memory) throw new Error('Local acknowledgement requires an in-memory database')
      db.exec('UPDATE phrase_groups SET pending_op = NULL; UPDATE phrases SET pending_op = NULL')
      this.markSyncCompleted()
    })
  }

  readMeta(): PhrasesSyncMeta {
    const row = this.resolveDb()
      .prepare<[], PhrasesSyncMeta>('SELECT account_email, cursor, last_synced_at FROM phrases_sync_meta')
      .get()
    return row ?? { account_email: null, cursor: 0, last_synced_at: null }
  }

  private writeMeta(changes: Partial<PhrasesSyncMeta>): void {
    this.resolveDb()
      .prepare(
        `INSERT OR REPLACE INTO phrases_sync_meta (id, account_email, cursor, last_synced_at)
         VALUES (1, @account_email, @cursor, @last_synced_at)`,
      )
      .run({ ...this.readMeta(), ...changes })
  }

  // --- Changes that the server sends -----------------------------------------------------------------------

  applyRemoteChangesPage(phrases: RemotePhrase[], groups: RemotePhraseGroup[], cursor: number): void {
    this.inTransaction(() => {
      for (const group of groups) this.mergeRemote(GROUPS, group, 'keep the edit')
      for (const phrase of phrases) this.mergeRemote(PHRASES, phrase, 'keep the edit')
      this.writeMeta({ cursor: Math.max(this.readMeta().cursor, cursor) })
    })
  }

  /**
   * Merges a record from the server into the local row. A pending edit of the row is kept and sent again,
   * unless the server has deleted the record, has a newer edit or the same content. A pending deletion wins
   * against any edit.
   */
  private mergeRemote<Row extends SyncedRow, Remote extends RemoteRecord>(
    table: SyncedTable<Row, Remote>,
    remote: Remote,
    equalTimes: 'keep the edit' | 'take the record',
  ): PushConflictOutcome {
    const local = this.find(table, remote.id)
    const serverKnowsBetter = (row: Row) =>
      table.sameContent(row, remote) ||
      remote.updated_at > row.updated_at ||
      (remote.updated_at === row.updated_at && equalTimes === 'take the record')
    if (
      local?.pending_op &&
      remote.deleted_at === null &&
      (local.pending_op === 'delete' || !serverKnowsBetter(local))
    ) {
      this.adoptVersion(table, remote)
      return 'retry'
    }
    this.writeClean(table, remote)
    return 'converged'
  }

  // --- Responses of the server to the edits that were sent -------------------------------------------------

  applyPushGroupSuccess(remote: RemotePhraseGroup, sentUpdatedAt: string, sentOp: PhrasePendingOp): void {
    this.applyPushSuccess(GROUPS, remote, sentUpdatedAt, sentOp)
  }

  applyPushPhraseSuccess(remote: RemotePhrase, sentUpdatedAt: string, sentOp: PhrasePendingOp): void {
    this.applyPushSuccess(PHRASES, remote, sentUpdatedAt, sentOp)
  }

  applyPushGroupConflict(remote: RemotePhraseGroup): PushConflictOutcome {
    return this.mergeRemote(GROUPS, remote, 'take the record')
  }

  applyPushPhraseConflict(remote: RemotePhrase): PushConflictOutcome {
    return this.mergeRemote(PHRASES, remote, 'take the record')
  }

  /** Called when the server doesn't know the phrase or group that was to be changed or deleted. */
  applyPushNotFound(kind: 'group' | 'phrase', id: string): PushConflictOutcome {
    const { name } = kind === 'group' ? GROUPS : PHRASES
    const db = this.resolveDb()
    db.prepare(`DELETE FROM ${name} WHERE id = ? AND pending_op = 'delete'`).run(id)
    // Clear the version number, so that the next push creates the record anew.
    const { changes } = db
      .prepare(
        `UPDATE ${name} SET version = NULL WHERE id = ? AND pending_op = 'put' AND version IS NOT NULL`,
      )
      .run(id)
    return changes > 0 ? 'retry' : 'converged'
  }

  private applyPushSuccess<Row extends SyncedRow, Remote extends RemoteRecord>(
    table: SyncedTable<Row, Remote>,
    remote: Remote,
    sentUpdatedAt: string,
    sentOp: PhrasePendingOp,
  ): void {
    this.inTransaction(() => {
      const local = this.find(table, remote.id)
      const isUnchanged = local?.pending_op === sentOp && local.updated_at === sentUpdatedAt
      if (local && !isUnchanged && remote.deleted_at === null) this.adoptVersion(table, remote)
      else this.writeClean(table, remote)
    })
  }

  // --- Changes of single rows ------------------------------------------------------------------------------

  protected entombPhrase(id: string): void {
    this.markDeleted(PHRASES, id)
  }

  protected entombGroup(id: string): void {
    this.markDeleted(GROUPS, id)
  }

  /**
   * Marks a row as deleted and clears its content. The deletion stays pending even if the server has never
   * confirmed the row: the server may have stored it, and only the response was lost.
   */
  private markDeleted(table: { name: string; erased: string }, id: string): void {
    this.resolveDb()
      .prepare(
        `UPDATE ${table.name}
         SET ${table.erased}, deleted_at = @now, updated_at = ${EDIT_TIME}, pending_op = 'delete'
         WHERE id = @id AND deleted_at IS NULL`,
      )
      .run({ now: this.now().toISOString(), id })
  }

  private find<Row extends SyncedRow, Remote extends RemoteRecord>(
    table: SyncedTable<Row, Remote>,
    id: string,
  ): Row | undefined {
    return this.resolveDb().prepare<[string], Row>(`SELECT * FROM ${table.name} WHERE id = ?`).get(id)
  }

  private writeClean<Row extends SyncedRow, Remote extends RemoteRecord>(
    table: SyncedTable<Row, Remote>,
    remote: Remote,
  ): void {
    this.resolveDb().prepare(table.insert).run(table.toRow(remote))
  }

  /** Stores the server's version number of a row. A local edit stays pending, as a change of that version. */
  private adoptVersion(table: { name: string }, { id, version, seq }: RemoteRecord): void {
    this.resolveDb()
      .prepare(`UPDATE ${table.name} SET version = ?, seq = ? WHERE id = ?`)
      .run(version, seq, id)
  }

  protected inTransaction<Result>(work: (db: Database) => Result): Result {
    const db = this.resolveDb()
    return db.transaction(() => work(db))()
  }
}

function accountOf(email: string | null): string | undefined {
  return email?.trim().toLowerCase()
}
