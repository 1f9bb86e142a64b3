import { mkdirSync } from 'node:fs'
import path from 'node:path'
import Sqlite, { type Database } from 'better-sqlite3'
import { diskFailure } from '../base/disk-failure'
import { applicationLog } from '../base/log'
import { comesFromDamage } from './damage'
import { eraseFormerTexts, overwriteInIndex } from './deleted-texts'
import { bringBackFormerFile, forgetFormerFile } from './former-file'
import type { Logger } from './logger'
import { NewerDatabaseError, runMigrations } from './migrate'
import { finishRecovery, hasDamagedCopy, type Recovery, recoverDatabase } from './recovery'
import { WriteAheadLog } from './write-ahead-log'

/** Asked at every operation, never kept: demo mode puts its own database under the same repositories. */
export type DatabaseResolver = () => Database

/** The thread that empties the log keeps others from writing while a busy disk takes a few bytes. */
const BUSY_TIMEOUT_MS = 30_000

/** The one database file of the application, opened at first use. */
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

  /** The open connection: the override while there is one, else that of the file. */
  readonly openDatabase: DatabaseResolver = () => {
    if (this.override) return this.override
    if (!this.file) {
      this.file = this.openFile()
      this.log.lookAfter(this.file)
    }
    return this.file
  }

  /** Puts another database in place of the file; null takes it away again. Gives the one before, still open. */
  setDatabaseOverride(connection: Database | null): Database | null {
    const previous = this.override
    this.override = connection
    return previous
  }

  /** Then nobody can tell what has no owner: rows may be missing here. */
  hasDamagedCopy(): boolean {
    return hasDamagedCopy(this.databasePath)
  }

  /** This version runs: none before it has to take over any more. */
  settleSchema(): void {
    forgetFormerFile(this.databasePath)
  }

  closeDatabase(): void {
    const { override, file } = this
    this.override = null
    this.file = null
    override?.close()
    if (!file) return
    this.log.leave()
    try {
      // Nobody waits for the application any more.
      eraseFormerTexts(file)
    } catch (error) {
      this.logger.warn('[nuv][db] what earlier versions deleted is still in the file', error)
    }
    try {
      file.pragma('wal_checkpoint(TRUNCATE)')
    } catch {
      // The log stays beside the file, and the next start reads it.
    }
    file.close()
  }

  /**
   * Runs an operation of a repository. When it meets damage, what can be read of the file takes its place, and the
   * operation runs once more.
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

  /** Throws the error when it isn't about damage, or nothing can be done about it. */
  private recover(error: unknown): void {
    // A disk that damages the file again and again isn't to be filled with copies.
    if (this.override || this.triedRecovery || !comesFromDamage(error, this.databasePath)) throw error
    this.triedRecovery = true
    this.log.leave()
    this.file?.close()
    this.file = null
    try {
      const recovery = recoverDatabase(this.databasePath)
      this.logger.error(`[nuv][db] recovered a damaged database: ${JSON.stringify(recovery)}`)
      this.recovered(recovery)
    } catch (failure) {
      this.logger.error('[nuv][db] a damaged database could not be recovered', failure)
      // Against a full disk the user can do something.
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
      }
      // A damaged first page can name no tables at all.
      connection.prepare('SELECT 1 FROM notes LIMIT 0').get()
      return connection
    } catch (error) {
      connection.close()
      if (!(error instanceof NewerDatabaseError && bringBackFormerFile(this.databasePath))) throw error
      this.logger.warn('[nuv][db] took back the file of before a version that never showed a window')
      return this.openFile()
    }
  }
}

/** A database with the whole schema and no file. The caller closes it. */
export function openInMemoryDatabase(): Database {
  const connection = new Sqlite(':memory:')
  connection.pragma('foreign_keys = ON')
  runMigrations(connection)
  return connection
}
