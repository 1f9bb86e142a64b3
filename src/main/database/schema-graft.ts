// Repairs a database whose schema is damaged, so that SQLite no longer knows where each table begins. The
// schema of a new database replaces it: the same migrations put each table at the same page. An update adds
// tables at other pages, so the file is rewritten after it (`rewriteFile` in connection.ts).
import { closeSync, fstatSync, openSync, readSync, writeSync } from 'node:fs'
import Sqlite, { type Database } from 'better-sqlite3'
import { runMigrations } from './migrate'

// Offsets in the first page of a database file: the number of its pages, and the versions of its format.
const HEADER_PAGE_COUNT = 28
const HEADER_FORMATS = 18
const WRITE_AHEAD_LOG = 2

/** First byte of the pages of a table or index. */
const PAGE_TYPES = { table: [0x05, 0x0d], index: [0x02, 0x0a] }

interface Layout {
  content: Buffer
  schemaPages: number[]
  roots: { type: keyof typeof PAGE_TYPES; page: number }[]
}

/** Whether the file has all tables and indexes of a new database. Files of other versions aren't checked. */
export function hasWholeSchema(file: string): boolean {
  const model = newDatabase()
  const db = new Sqlite(file, { readonly: true })
  const version = (of: Database) => of.pragma('user_version', { simple: true })
  const names = (of: Database) => of.prepare<[], string>('SELECT name FROM sqlite_schema').pluck().all()
  try {
    const found = new Set(names(db))
    return version(db) !== version(model) || names(model).every(name => found.has(name))
  } finally {
    db.close()
    model.close()
  }
}

/** Overwrites the schema of the file with that of a new database. */
export function graftSchema(file: string): void {
  const model = newDatabase()
  const pageSize = model.pragma('page_size', { simple: true }) as number
  const asCreated = layoutOf(model)
  // The tables are in another order if the whole file was rewritten: after an update, by an earlier recovery or
  // to remove deleted texts. `VACUUM` produces the same order here.
  model.exec('VACUUM')
  const asRewritten = layoutOf(model)
  model.close()

  const handle = openSync(file, 'r+')
  const countFitting = ({ roots }: Layout) =>
    roots.filter(({ type, page }) => {
      const start = Buffer.alloc(1)
      readSync(handle, start, 0, 1, (page - 1) * pageSize)
      return PAGE_TYPES[type].includes(start[0]!)
    }).length
  try {
    const { content, schemaPages } =
      countFitting(asCreated) >= countFitting(asRewritten) ? asCreated : asRewritten
    content.writeUInt32BE(Math.floor(fstatSync(handle).size / pageSize), HEADER_PAGE_COUNT)
    content.fill(WRITE_AHEAD_LOG, HEADER_FORMATS, HEADER_FORMATS + 2)
    for (const page of schemaPages) {
      const start = (page - 1) * pageSize
      writeSync(handle, content, start, pageSize, start)
    }
  } finally {
    closeSync(handle)
  }
}

function newDatabase(): Database {
  const db = new Sqlite(':memory:')
  runMigrations(db)
  return db
}

function layoutOf(db: Database): Layout {
  return {
    content: db.serialize(),
    schemaPages: db
      .prepare<[], number>("SELECT pageno FROM dbstat WHERE name = 'sqlite_schema'")
      .pluck()
      .all(),
    roots: db
      .prepare<[], Layout['roots'][number]>(
        'SELECT type, rootpage AS page FROM sqlite_schema WHERE rootpage > 0',
      )
      .all(),
  }
}
