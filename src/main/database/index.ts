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

/** Without a database there are no trash, no search, no attachments and no phrases. */
export interface FallbackStores {
  kind: 'files'
  notes: NotesJsonStore
  history: HistoryJsonStore
  folders: FoldersJsonStore
  attachments: AttachmentsStore
  phrases: null
  /** Then these stores lack what the user has in it. */
  databaseExists(): boolean
}

export interface StoresOptions {
  userDataFolder: string
  interfaceLanguage: () => ResolvedUiLanguage
  /** Keeps everything in JSON files even where the database works. */
  forceFiles?: boolean
  logger?: Logger
  /** A damaged database file was replaced by what could be read of it. */
  recovered?: (recovery: Recovery) => void
}

/**
 * Decides where notes, history, folders, attachments and phrases live for as long as the process runs. Opens no
 * file: the first use does, and a database that then fails to open is an error, not a reason to start empty.
 */
export function createStores(options: StoresOptions): DatabaseStores | FallbackStores {
  const { forceFiles = false, userDataFolder, logger = applicationLog } = options
  if (forceFiles) return createFallbackStores(options)
  const failure = findSqliteFailure()
  if (!failure || existsSync(databasePath(userDataFolder))) return createDatabaseStores(options)
  logger.error('[nuv] SQLite stores failed to load; using JSON fallback stores', failure)
  return createFallbackStores(options)
}

/** The binding is compiled for one system and one version of Node; it is loaded by the first connection. */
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

/** The same repository, whose operations all go `throughDamage`. */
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
      takenOutIds: () => [],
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
