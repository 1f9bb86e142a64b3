import { mkdirSync } from 'node:fs'
import path from 'node:path'
import Sqlite, { type Database } from 'better-sqlite3'
import { diskFailure } from '../base/disk-failure'
import { applicationLog } from '../base/log'
import { comesFromDamage } from './damage'
import { eraseFormerTexts, overwriteInIndex } from './deleted-texts'
import type { Logger } from './logger'
import { NewerDatabaseError, runMigrations } from './migrate'
import { deleteBackup, restoreBackup } from './migration-backup'
import { finishRecovery, hasDamagedCopy, type Recovery, recoverDatabase } from './recovery'
import { WriteAheadLog } from './write-ahead-log'

/**
 * Returns the current database connection. Repositories call it for every operation and never keep the
 * result, because demo mode and the recovery of a damaged file replace the connection.
 */
export type DatabaseResolver = () => Database

/**
 * Time for which a write waits while the file is locked. The worker thread that empties the write-ahead log
 * locks it while a busy disk writes a few bytes.
 */
const BUSY_TIMEOUT_MS = 30_000

/** The only database file of the application, opened at first use. */
export class LocalDatabase {
  private file: Database | null = null
  private override: Database | null = null
  private readonly log: WriteAheadLog
  private triedRecovery = false

  constructor(
    readonly databasePath: string,
    private readonly logger: Logger = applicationLog,
    private readonly recovered: (recovery: Recovery) => void = () => {},
  ) {
    this.log = new WriteAheadLog(databasePath, logger)
  }

  /** Returns the database of demo mode if it is set, or else that in the file, opened at first use. */
  readonly openDatabase: DatabaseResolver = () => {
    if (this.override) return this.override
    if (!this.file) {
      this.file = this.openFile()
      this.log.watch(this.file)
    }
    return this.file
  }

  /**
   * Makes all repositories use another database instead of the file; `null` returns to the file. Returns the
   * previous override, which stays open.
   */
  setDatabaseOverride(connection: Database | null): Database | null {
    const previous = this.override
    this.override = connection
    return previous
  }

  /**
   * Whether the damaged file of an earlier recovery was kept, because rows were lost. A recording without a
   * note or history entry may then belong to a lost row, so it isn't an orphan for certain.
   */
  hasDamagedCopy(): boolean {
    return hasDamagedCopy(this.databasePath)
  }

  /**
   * Deletes the copy that was made of the database before its schema was changed. Called once the windows are
   * shown: this version works, so no earlier one has to take over.
   */
  deleteSchemaBackup(): void {
    deleteBackup(this.databasePath)
  }

  closeDatabase(): void {
    const { override, file } = this
    this.override = null
    this.file = null
    override?.close()
    if (!file) return
    this.log.stop()
    try {
      // Only now, at the quit, erase deleted texts that earlier versions left: this rewrites the whole file.
      eraseFormerTexts(file)
    } catch (error) {
      this.logger.warn('[nuv][db] texts that earlier versions deleted could not be erased', error)
    }
    try {
      file.pragma('wal_checkpoint(TRUNCATE)')
    } catch {
      // Ignore the failure: the write-ahead log isn't emptied, but the next start reads it.
    }
    file.close()
  }

  /**
   * Runs an operation of a repository. If it fails because the file is damaged, replaces the file by a new
   * one with all rows that can still be read, and runs the operation again.
   */
  readonly throughDamage = <Result>(operation: () => Result): Result => {
    const runAgain = (error: unknown): Result => {
      this.recover(error)
      return operation()
    }
    try {
      const result = operation()
      return result instanceof Promise ? (result.catch(runAgain) as Result) : result
    } catch (error) {
      return runAgain(error)
    }
  }

  /** Recovers the damaged file. Throws if it isn't damaged, or if recovery fails or was tried before. */
  private recover(error: unknown): void {
    // Recover only once: a disk that damages the file again and again would fill up with copies of it.
    if (this.override || this.triedRecovery || !comesFromDamage(error, this.databasePath)) throw error
    this.triedRecovery = true
    this.log.stop()
    this.file?.close()
    this.file = null
    try {
      const recovery = recoverDatabase(this.databasePath)
      this.logger.error(`[nuv][db] recovered a damaged database: ${JSON.stringify(recovery)}`)
      this.recovered(recovery)
    } catch (failure) {
      this.logger.error('[nuv][db] a damaged database could not be recovered', failure)
      // Report a full disk rather than the damage, since the user can free some space.
      throw diskFailure(failure) ? failure : error
    }
  }

  private openFile(): Database {
    mkdirSync(path.dirname(this.databasePath), { recursive: true })
    if (finishRecovery(this.databasePath)) {
      this.logger.warn(`[nuv][db] finished the recovery of a damaged database: ${this.databasePath}`)
    }
    const connection = new Sqlite(this.databasePath)
    try {
      connection.pragma('journal_mode = WAL')
      connection.pragma('foreign_keys = ON')
      connection.pragma('synchronous = NORMAL')
      connection.pragma(`busy_timeout = ${BUSY_TIMEOUT_MS}`)
      connection.pragma('temp_store = MEMORY')
      connection.pragma('cache_size = -16000')
      connection.pragma('secure_delete = ON')
      const { from, to, applied } = runMigrations(connection)
      if (from === 0) overwriteInIndex(connection)
      if (applied.length > 0) {
        this.logger.info(`[nuv][db] migrations ${from} → ${to}: ${applied.join(', ')}`)
        if (from > 0) this.rewriteFile(connection)
      }
      // Try to read a table: a file with a damaged first page can look like one without any tables.
      connection.prepare('SELECT 1 FROM notes LIMIT 0').get()
      return connection
    } catch (error) {
      connection.close()
      if (!(error instanceof NewerDatabaseError && restoreBackup(this.databasePath))) throw error
      this.logger.warn('[nuv][db] restored the database from before an update that never showed a window')
      return this.openFile()
    }
  }

  /**
   * Moves the tables that an update has added to the pages where a new database has them after `VACUUM`. If the
   * schema is ever damaged, the recovery looks for them there.
   */
  private rewriteFile(connection: Database): void {
    try {
      connection.exec('VACUUM')
    } catch (error) {
      // Only log the failure, for example on a full disk: the database also works without being rewritten.
      this.logger.warn('[nuv][db] the database could not be rewritten after an update', error)
    }
  }
}

/** Opens an in-memory database with the whole schema. The caller closes it. */
export function openInMemoryDatabase(): Database {
  const connection = new Sqlite(':memory:')
  connection.pragma('foreign_keys = ON')
  runMigrations(connection)
  return connection
}
