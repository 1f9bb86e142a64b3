/*
 * Moves the entries of `notes.json` and `history.json` into the tables of the same names. Each
 * file is read and validated as a whole, inserted in one transaction, and renamed only after that
 * has committed. The two files are independent: one may be imported while the other is left in
 * place. A renamed file is no longer found under its old name, so a later run has nothing to
 * import from it.
 */
import { readFileSync, renameSync } from 'node:fs'
import path from 'node:path'
import type { Database } from 'better-sqlite3'
import type { z } from 'zod'
import { type HistoryEntry, historyEntrySchema } from '#shared/history/records'
import { type NoteEntry, noteEntrySchema } from '#shared/notes/records'
import { applicationLog } from '../base/log'
import type { Logger } from './logger'
import { insertNewAttachments, insertNote } from './note-rows'

export interface LegacyImportResult {
  notesImported: number
  historyImported: number
  /** New path of the imported file; `null` if it wasn't renamed. */
  notesBackup: string | null
  historyBackup: string | null
}

export interface LegacyImportOptions {
  now?: () => Date
  logger?: Logger
}

/**
 * Imports notes and history from JSON files in the user-data folder, unless the database already has some.
 * The first search adds the imported notes to the search index.
 */
export function importLegacyJsonStores(
  db: Database,
  userDataFolder: string,
  { now = () => new Date(), logger = applicationLog }: LegacyImportOptions = {},
): LegacyImportResult {
  // Runs the same steps for either file. `backup` is `null` both when nothing was imported and
  // when the renaming failed, so only `imported` tells the two apart.
  const importFile = <Entry>(
    table: 'notes' | 'history',
    itemSchema: z.ZodType<Entry>,
    insert: (db: Database, entry: Entry) => boolean,
  ) => {
    const file = path.join(userDataFolder, `${table}.json`)
    const entries = readLegacyJsonArray(file, itemSchema, logger)
    if (entries.length === 0) return { imported: 0, backup: null }
    // Any row counts, as the query has no condition. A table name can't be bound as a parameter,
    // so it is put into the text; its type admits just two literals.
    if (db.prepare(`SELECT 1 FROM ${table} LIMIT 1`).get()) {
      logger.warn(`[nuv][db] left ${file} where it is: the database has ${table} of its own`)
      return { imported: 0, backup: null }
    }
    // `filter` calls `insert` for its effect and counts the rows that are new: of three entries,
    // two with the same id, it gives 2. If an insertion throws, all are rolled back and the file
    // keeps its name.
    const imported = db.transaction(() => entries.filter(entry => insert(db, entry)).length)()
    return { imported, backup: backupLegacyFile(file, now(), logger) }
  }

  const notes = importFile('notes', noteEntrySchema, importNote)
  const history = importFile('history', historyEntrySchema, importHistoryEntry)
  if (notes.imported + history.imported > 0) {
    logger.info(
      `[nuv][db] imported ${notes.imported} note(s) + ${history.imported} history entries from JSON`,
    )
  }
  return {
    notesImported: notes.imported,
    historyImported: history.imported,
    notesBackup: notes.backup,
    historyBackup: history.backup,
  }
}

/** Inserts a note. Returns false if it exists already: then only attachments that it lacks are added. */
function importNote(db: Database, note: NoteEntry): boolean {
  // The note comes first because its attachments refer to it.
  const isNew = insertNote(db, note, 'DO NOTHING')
  insertNewAttachments(db, note.sessionId, note.attachments)
  return isNew
}

function importHistoryEntry(db: Database, entry: HistoryEntry): boolean {
  // The columns repeat two fields of the entry, which is stored complete in `payload_json`. Of two
  // entries with the same id, the first stays.
  const { changes } = db
    .prepare(
      `INSERT INTO history (session_id, created_at, payload_json) VALUES (?, ?, ?)
       ON CONFLICT (session_id) DO NOTHING`,
    )
    .run(entry.sessionId, entry.createdAt, JSON.stringify(entry))
  return changes > 0
}

function readLegacyJsonArray<Entry>(file: string, itemSchema: z.ZodType<Entry>, logger: Logger): Entry[] {
  let text: string
  try {
    // Whatever prevents reading, a missing file included, counts as no entries and isn't logged.
    text = readFileSync(file, 'utf8')
  } catch {
    return []
  }
  let items: unknown
  try {
    items = JSON.parse(text)
  } catch {
    logger.warn(`[nuv][db] failed to parse ${file}, skipping migration of this file`)
    return []
  }
  if (!Array.isArray(items)) return []
  // Items that don't fit the schema are dropped without a message. If one of three is invalid, two
  // are imported and the third remains only in the renamed file.
  return items.flatMap(item => {
    const entry = itemSchema.safeParse(item)
    return entry.success ? [entry.data] : []
  })
}

function backupLegacyFile(file: string, now: Date, logger: Logger): string | null {
  // Windows doesn't allow colons in file names. Midnight on 1 January 2026 (UTC) gives
  // `notes.json.migrated-2026-01-01T00-00-00-000Z.bak`.
  const backup = `${file}.migrated-${now.toISOString().replace(/[:.]/g, '-')}.bak`
  try {
    renameSync(file, backup)
    return backup
  } catch (error) {
    // Not thrown on, since the entries are already committed. The next start finds rows in the
    // table and leaves the file alone.
    logger.warn(`[nuv][db] failed to back up ${file}`, error)
    return null
  }
}
