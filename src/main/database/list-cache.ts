import type { Database } from 'better-sqlite3'

/**
 * Gives a list again, as the same object, until one of its tables has changed. Every broadcast asks for all lists,
 * and hardly ever has more than one of them changed.
 */
export class ListCache<Entry> {
  private readonly lists = new WeakMap<Database, { version: number; entries: Entry[] }>()

  constructor(private readonly tables: string[]) {}

  get(db: Database, read: () => Entry[]): Entry[] {
    const cached = this.lists.get(db)
    if (!cached) for (const table of this.tables) watchTable(db, table)
    const version = this.version(db)
    if (cached?.version === version) return cached.entries
    const entries = read()
    this.lists.set(db, { version, entries })
    return entries
  }

  private version(db: Database): number {
    const names = this.tables.map(() => '?').join()
    return db
      .prepare<string[], number>(`SELECT MAX(version) FROM temp.table_versions WHERE name IN (${names})`)
      .pluck()
      .get(...this.tables)!
  }
}

/** Triggers see every change, whoever makes it; as temporary ones they go with the connection. */
function watchTable(db: Database, table: string): void {
  db.exec(`
    CREATE TEMP TABLE IF NOT EXISTS table_versions (name TEXT PRIMARY KEY, version INTEGER NOT NULL);
    INSERT OR IGNORE INTO table_versions VALUES ('${table}', 0)`)
  for (const change of ['INSERT', 'UPDATE', 'DELETE']) {
    // The number of all changes ever made only grows, also when a transaction is taken back.
    db.exec(`
      CREATE TEMP TRIGGER IF NOT EXISTS ${table}_${change} AFTER ${change} ON main.${table} BEGIN
        UPDATE table_versions SET version = total_changes() WHERE name = '${table}';
      END`)
  }
}
