import type { NoteEntry } from '#shared/notes/records'

type Ordered = Pick<NoteEntry, 'createdAt' | 'updatedAt' | 'isPinned'>

/** The order in which notes are listed everywhere: pinned ones first, then the latest change first. */
export function compareNotes(a: Ordered, b: Ordered): number {
  const pinned = Number(b.isPinned ?? false) - Number(a.isPinned ?? false)
  return pinned || compareText(b.updatedAt ?? b.createdAt, a.updatedAt ?? a.createdAt)
}

/** As SQLite compares texts: no locale, so that times and ids order alike in both kinds of store. */
export function compareText(a: string, b: string): number {
  return a < b ? -1 : a > b ? 1 : 0
}
