import type { Logger } from './logger'

/**
 * Parses rows and skips unreadable ones, so that a single damaged row doesn't make a whole list fail. Each
 * unreadable row is logged once, and stays in the database.
 */
export class ReadableRows {
  private readonly reported = new Set<string>()

  constructor(
    private readonly table: string,
    private readonly logger: Logger,
  ) {}

  /** Returns the result of `parse`, or `null` if it throws. */
  read<Entry>(id: string, parse: () => Entry): Entry | null {
    try {
      return parse()
    } catch {
      // Log only the id, since the error would contain the user's text.
      if (!this.reported.has(id)) this.logger.warn(`[nuv][db] skipped unreadable row of ${this.table}: ${id}`)
      this.reported.add(id)
      return null
    }
  }
}
