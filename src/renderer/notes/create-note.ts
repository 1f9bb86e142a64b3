import type { DesktopApi } from '#shared/desktop-api'
import type { NoteEntry } from '#shared/notes/records'
import type { AppSnapshot } from '#shared/snapshot/records'

type Api = Pick<DesktopApi, 'getSnapshot' | 'createNote' | 'moveNoteToFolder'>

/** Gives its id, or null when there is no new note, as after a change of the workspace. */
export async function createNoteInFolder(api: Api, folderId: string | null): Promise<string | null> {
  const { notes } = await api.getSnapshot()
  const created = findCreatedNote(notes, await api.createNote())
  if (!created) return null
  const { sessionId } = created
  if (folderId) await api.moveNoteToFolder({ sessionId, folderId })
  return sessionId
}

/**
 * It need not be the first of the answer: a dictated note may have come meanwhile, others may be pinned or dated ahead,
 * and older ones may still arrive after a start.
 */
export function findCreatedNote(before: NoteEntry[], answer: AppSnapshot): NoteEntry | undefined {
  const known = new Set(before.map(note => note.sessionId))
  return answer.notes
    .filter(note => !known.has(note.sessionId) && note.rawText === '')
    .sort((a, b) => b.createdAt.localeCompare(a.createdAt))[0]
}
