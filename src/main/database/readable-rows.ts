import type { Logger } from './logger'

/** A row that can't be read costs only itself: it is left out, told once, and stays in the database. */
export class ReadableRows {
  private readonly reported = new Set<string>()

  constructor(
    private readonly table: string,
    private readonly logger: Logger,
  ) {}

  /** What `parse` makes of the row, or null. */
  read<Entry>(id: string, parse: () => Entry): Entry | null {
    try {
      return parse()
    } catch {
      // The error would quote what the user wrote, so the id must do.
      if (!this.reported.has(id)) this.logger.warn(`[nuv][db] skipped unreadable row of ${this.table}: ${id}`)
      this.reported.add(id)
      return null
    }
  }
}
