import { closeSync, openSync, readSync, writeSync } from 'node:fs'
import type { Database } from 'better-sqlite3'

/** The first byte of a page that holds rows. */
const HOLDS_ROWS = 0x0d
// Offsets in the first page of a database file: the counter by which a connection notices that the file has
// changed, and the number of the first free page.
const HEADER_CHANGES = 24
const HEADER_FREE_PAGES = 32

/**
 * Finds undamaged pages with rows of incomplete tables. SQLite can't reach them, because the page that refers to
 * them is damaged, or finds them in another table. Writes each of them to the place where a table begins, so that
 * `read` sees its rows as if they were the whole table. The file must have no write-ahead log, and is unusable
 * afterwards.
 */
export function readOrphanedPages(
  db: Database,
  { incomplete, complete }: { incomplete: string[]; complete: string[] },
  read: (table: string) => void,
): void {
  if (incomplete.length === 0) return
  const known = new Set(
    db
      .prepare<[string], number>('SELECT pageno FROM dbstat WHERE name IN (SELECT value FROM json_each(?))')
      .pluck()
      .all(JSON.stringify(complete)),
  )
  const pageSize = db.pragma('page_size', { simple: true }) as number
  const findRoot = db.prepare<[string], number>('SELECT rootpage FROM sqlite_schema WHERE name = ?').pluck()
  const roots = incomplete.map(table => ({ table, page: findRoot.get(table)! }))
  const handle = openSync(db.name, 'r+')
  const readPage = (page: number) => {
    const content = Buffer.alloc(pageSize)
    return readSync(handle, content, 0, pageSize, (page - 1) * pageSize) === pageSize ? content : null
  }
  try {
    const header = readPage(1)!
    const free = freePages(header.readUInt32BE(HEADER_FREE_PAGES), readPage)
    // Restore nothing if the list of free pages is damaged: better lose some rows than restore deleted ones.
    if (free.size !== header.readUInt32BE(HEADER_FREE_PAGES + 4)) return
    for (const page of free) known.add(page)
    for (let page = 2, content = readPage(page); content; content = readPage(++page)) {
      if (content[0] !== HOLDS_ROWS || known.has(page)) continue
      for (const root of roots) {
        writeSync(handle, content, 0, pageSize, (root.page - 1) * pageSize)
        header.writeUInt32BE((header.readUInt32BE(HEADER_CHANGES) + 1) >>> 0, HEADER_CHANGES)
        writeSync(handle, header, 0, pageSize, 0)
        read(root.table)
      }
    }
  } finally {
    closeSync(handle)
  }
}

/**
 * Numbers of the free pages, whose rows were deleted. They are listed in a chain of pages: each holds the
 * number of the next page in the chain, a count, and that many numbers of free pages.
 */
function freePages(first: number, readPage: (page: number) => Buffer | null): Set<number> {
  const free = new Set<number>()
  for (let page = first; page > 0 && !free.has(page); ) {
    free.add(page)
    const list = readPage(page)
    if (!list) break
    const end = Math.min(8 + list.readUInt32BE(4) * 4, list.length)
    for (let at = 8; at < end; at += 4) free.add(list.readUInt32BE(at))
    page = list.readUInt32BE(0)
  }
  return free
}
