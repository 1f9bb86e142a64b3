import type { NoteEntry } from '#shared/notes/records'
import type { AppSnapshot } from '#shared/snapshot/records'

/**
 * The note that `createNote` made, among those of its answer. It need not be the first: a dictated note may have come
 * meanwhile, others may be pinned or dated ahead, and older ones may still arrive after a start.
 */
export function findCreatedNote(before: NoteEntry[], answer: AppSnapshot): NoteEntry | undefined {
  const known = new Set(before.map(note => note.sessionId))
  return answer.notes
    .filter(note => !known.has(note.sessionId) && note.rawText === '')
    .sort((a, b) => b.createdAt.localeCompare(a.createdAt))[0]
}
