import { existsSync } from 'node:fs'
import path from 'node:path'
import Sqlite from 'better-sqlite3'
import type { ResolvedUiLanguage } from '#shared/i18n/translate'
import { applicationLog } from '../base/log'
import { AttachmentsRepository } from './attachments-repository'
import { LocalDatabase } from './connection'
import { FoldersJsonStore } from './fallback/folders'
import { HistoryJsonStore } from './fallback/history'
import { NotesJsonStore } from './fallback/notes'
import { FoldersRepository } from './folders-repository'
import { HistoryRepository } from './history-repository'
import type { Logger } from './logger'
import { NotesRepository } from './notes-repository'
import { PhrasesRepository } from './phrases-repository'
import type { Recovery } from './recovery'
import type { AttachmentsStore } from './stores'

export interface DatabaseStores {
  kind: 'database'
  database: LocalDatabase
  notes: NotesRepository
  history: HistoryRepository
  folders: FoldersRepository
  attachments: AttachmentsRepository
  phrases: PhrasesRepository
}

/** Stores in JSON files, for when the database can't be used. They lack trash, attachments and phrases. */
export interface FallbackStores {
  kind: 'files'
  notes: NotesJsonStore
  history: HistoryJsonStore
  folders: FoldersJsonStore
  attachments: AttachmentsStore
  phrases: null
  /** Whether there is also a database file. Its notes and history are then missing from the JSON files. */
  databaseExists(): boolean
}

export interface StoresOptions {
  userDataFolder: string
  interfaceLanguage: () => ResolvedUiLanguage
  /** Keeps everything in JSON files even where the database works. */
  forceFiles?: boolean
  logger?: Logger
  /** Called when a damaged database was replaced by a new one with all rows that could still be read. */
  recovered?: (recovery: Recovery) => void
}

/**
 * Chooses where notes, history, folders, attachments and phrases are stored until the process ends: in the
 * database, or in JSON files if SQLite can't be loaded and there is no database yet. The files are opened at
 * first use. If an existing database can't be opened then, that is an error: falling back to JSON files would
 * show the user an empty list of notes.
 */
export function createStores(options: StoresOptions): DatabaseStores | FallbackStores {
  const { forceFiles = false, userDataFolder, logger = applicationLog } = options
  if (forceFiles) return createFallbackStores(options)
  const failure = findSqliteFailure()
  if (!failure || existsSync(databasePath(userDataFolder))) return createDatabaseStores(options)
  logger.error('[nuv] SQLite stores failed to load; using JSON fallback stores', failure)
  return createFallbackStores(options)
}

/**
 * Returns the error that SQLite throws when it is loaded, or `null` if it works. Its native part is compiled
 * for one system and one version of Node, and is only loaded by the first connection.
 */
export function findSqliteFailure(): unknown {
  try {
    new Sqlite(':memory:').close()
    return null
  } catch (error) {
    return error
  }
}

function createDatabaseStores(options: StoresOptions): DatabaseStores {
  const { userDataFolder, interfaceLanguage, logger, recovered } = options
  const database = new LocalDatabase(databasePath(userDataFolder), logger, recovered)
  const { openDatabase } = database
  return {
    kind: 'database',
    database,
    notes: survivingDamage(new NotesRepository(openDatabase, { interfaceLanguage, logger }), database),
    history: survivingDamage(new HistoryRepository(openDatabase, { logger }), database),
    folders: survivingDamage(new FoldersRepository(openDatabase), database),
    attachments: survivingDamage(new AttachmentsRepository(openDatabase), database),
    phrases: survivingDamage(new PhrasesRepository(openDatabase), database),
  }
}

/** Wraps a repository: each operation that meets a damaged file recovers it and runs again. */
function survivingDamage<Repository extends object>(
  repository: Repository,
  database: LocalDatabase,
): Repository {
  return new Proxy(repository, {
    get(_, name) {
      const member: unknown = Reflect.get(repository, name)
      if (typeof member !== 'function') return member
      return (...args: unknown[]) => database.throughDamage(() => member.apply(repository, args))
    },
  })
}

function createFallbackStores({ userDataFolder, interfaceLanguage }: StoresOptions): FallbackStores {
  const notes = new NotesJsonStore(userDataFolder, interfaceLanguage)
  return {
    kind: 'files',
    notes,
    history: new HistoryJsonStore(userDataFolder),
    folders: new FoldersJsonStore(userDataFolder, notes),
    attachments: {
      findById: () => null,
      insert: () => {},
      hardDelete: () => null,
      idsRemovedFromText: () => [],
      findUnused: () => null,
      listShared: () => [],
      handOver: () => {},
    },
    phrases: null,
    databaseExists: () => existsSync(databasePath(userDataFolder)),
  }
}

function databasePath(userDataFolder: string): string {
  return path.join(userDataFolder, 'nuv.db')
}
