import type { DesktopApi } from '#shared/desktop-api'
import type { NoteEntry } from '#shared/notes/records'
import type { AppSnapshot } from '#shared/snapshot/records'

type Api = Pick<DesktopApi, 'getSnapshot' | 'createNote' | 'moveNoteToFolder'>

/** Returns the id of the new note, or `null`, as when demo mode has started or ended meanwhile. */
export async function createNoteInFolder(api: Api, folderId: string | null): Promise<string | null> {
  const { notes } = await api.getSnapshot()
  const created = findCreatedNote(notes, await api.createNote())
  if (!created) return null
  const { sessionId } = created
  if (folderId) await api.moveNoteToFolder({ sessionId, folderId })
  return sessionId
}

/**
 * Finds the new note in the answer. It need not be the first: a dictated note may have arrived meanwhile,
 * other notes may be pinned or have a date in the future, and older ones may still be loading after a start.
 */
export function findCreatedNote(before: NoteEntry[], answer: AppSnapshot): NoteEntry | undefined {
  const known = new Set(before.map(note => note.sessionId))
  return answer.notes
    .filter(note => !known.has(note.sessionId) && note.rawText === '')
    .sort((a, b) => b.createdAt.localeCompare(a.createdAt))[0]
}
