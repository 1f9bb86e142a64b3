import type { NoteEntry } from '#shared/notes/records'

type Ordered = Pick<NoteEntry, 'createdAt' | 'updatedAt' | 'isPinned'>

/** The order of the notes in snapshots: pinned ones first, then the latest change first. */
export function compareNotes(a: Ordered, b: Ordered): number {
  const pinned = Number(b.isPinned ?? false) - Number(a.isPinned ?? false)
  return pinned || compareText(b.updatedAt ?? b.createdAt, a.updatedAt ?? a.createdAt)
}

/** Compares texts as SQLite does, without a locale, so that both kinds of store sort alike. */
export function compareText(a: string, b: string): number {
  return a < b ? -1 : a > b ? 1 : 0
}
