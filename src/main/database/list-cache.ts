import type { Database } from 'better-sqlite3'
import { deepEqual } from '#shared/snapshot/deep-equal'

export interface ListSource<Entry> {
  /** Tables from which the list is read. In each, the column `key` holds the id of the list entry. */
  tables: string[]
  key: 'session_id' | 'id'
  idOf(entry: Entry): string
  /** Reads all entries of the list, or those with the given ids that are still in the list. */
  read(db: Database, ids?: string[]): Entry[]
  compare(a: Entry, b: Entry): number
}

interface HeldList<Entry> {
  /** `null` until the list is first read. */
  entries: Entry[] | null
  /** Ids of the list entries whose rows have changed since the list was read. */
  changed: Set<string>
}

/**
 * Caches a list and reads only its changed entries again, since every snapshot needs all lists. An unchanged
 * list stays the same array, and an unchanged entry the same object.
 */
export class ListCache<Entry> {
  private readonly lists = new WeakMap<Database, HeldList<Entry>>()

  constructor(private readonly source: ListSource<Entry>) {}

  get(db: Database): Entry[] {
    const held = this.lists.get(db) ?? this.watch(db)
    if (held.entries && held.changed.size === 0) return held.entries
    const entries = held.entries
      ? this.replaceChanged(held.entries, held.changed, db)
      : this.source.read(db).sort(this.source.compare)
    // Don't cache the list during a transaction: if its changes are rolled back, no trigger reports that.
    if (!db.inTransaction) {
      held.entries = entries
      held.changed.clear()
    }
    return entries
  }

  private replaceChanged(entries: Entry[], changed: Set<string>, db: Database): Entry[] {
    const { idOf } = this.source
    const read = new Map(this.source.read(db, [...changed]).map(entry => [idOf(entry), entry]))
    const replaced = entries.flatMap(entry => {
      const id = idOf(entry)
      if (!changed.has(id)) return entry
      const current = read.get(id)
      read.delete(id)
      return deepEqual(entry, current) ? entry : (current ?? [])
    })
    const isSame =
      read.size === 0 &&
      replaced.length === entries.length &&
      replaced.every((entry, index) => entry === entries[index])
    return isSame ? entries : [...replaced, ...read.values()].sort(this.source.compare)
  }

  private watch(db: Database): HeldList<Entry> {
    const held: HeldList<Entry> = { entries: null, changed: new Set() }
    this.lists.set(db, held)
    watchRows(db, this.source, id => held.changed.add(id))
    return held
  }
}

let watches = 0

/**
 * Calls `tell` with the id of each entry whose rows change. The triggers notice changes by any code, and are
 * temporary, so they disappear when the connection is closed.
 */
function watchRows(
  db: Database,
  { tables, key }: Pick<ListSource<unknown>, 'tables' | 'key'>,
  tell: (id: string) => void,
): void {
  const watch = `watch_${++watches}`
  db.function(watch, (id: string) => {
    tell(id)
    return null
  })
  const changes = { INSERT: ['NEW'], UPDATE: ['OLD', 'NEW'], DELETE: ['OLD'] }
  for (const table of tables) {
    for (const [change, rows] of Object.entries(changes)) {
      db.exec(`
        CREATE TEMP TRIGGER ${watch}_${table}_${change} AFTER ${change} ON main.${table} BEGIN
          SELECT ${rows.map(row => `${watch}(${row}.${key})`).join()};
        END`)
    }
  }
}
