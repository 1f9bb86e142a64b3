import { mkdirSync } from 'node:fs'
import path from 'node:path'
import Sqlite, { type Database } from 'better-sqlite3'
import type { Logger } from './logger'
import { runMigrations } from './migrate'

/** Asked at every operation, never kept: demo mode puts its own database under the same repositories. */
export type DatabaseResolver = () => Database

/** The one database file of the application, opened at first use. */
export class LocalDatabase {
  private file: Database | null = null
  private override: Database | null = null

  constructor(
    readonly databasePath: string,
    private readonly logger: Logger = console,
  ) {}

  /** The open connection: the override while there is one, else that of the file. */
  readonly openDatabase: DatabaseResolver = () => {
    if (this.override) return this.override
    this.file ??= this.openFile()
    return this.file
  }

  /** Puts another database in place of the file; null takes it away again. Closes nothing. */
  setDatabaseOverride(connection: Database | null): void {
    this.override = connection
  }

  closeDatabase(): void {
    const { override, file } = this
    this.override = null
    this.file = null
    override?.close()
    if (!file) return
    try {
      file.pragma('wal_checkpoint(TRUNCATE)')
    } catch {
      // The log stays beside the file, and the next start reads it.
    }
    file.close()
  }

  private openFile(): Database {
    mkdirSync(path.dirname(this.databasePath), { recursive: true })
    const connection = new Sqlite(this.databasePath)
    try {
      connection.pragma('journal_mode = WAL')
      connection.pragma('foreign_keys = ON')
      connection.pragma('synchronous = NORMAL')
      connection.pragma('busy_timeout = 5000')
      connection.pragma('temp_store = MEMORY')
      connection.pragma('cache_size = -16000')
      const { from, to, applied } = runMigrations(connection)
      if (applied.length > 0) {
        this.logger.info(`[nuv][db] migrations ${from} → ${to}: ${applied.join(', ')}`)
      }
      return connection
    } catch (error) {
      connection.close()
      throw error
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
