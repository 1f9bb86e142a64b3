import type { NoteEntry } from '#shared/notes/records'
import type { PageApi } from '../../base/bridge/desktop-api'

type NotesSource = Pick<PageApi, 'getSnapshot' | 'refresh' | 'hasWholeList'>

/** Yields the notes that the page has, then all others: after a start, notes reach the page in portions. */
export async function* allNotes(api: NotesSource): AsyncGenerator<NoteEntry> {
  const known = new Set<string>()
  let read = api.getSnapshot
  for (let isWhole = false; !isWhole; read = api.refresh) {
    // Asks before reading whether the page has all notes: the last ones may arrive while the caller is busy.
    isWhole = api.hasWholeList('notes')
    const { notes } = await read()
    for (const note of notes) {
      if (known.has(note.sessionId)) continue
      known.add(note.sessionId)
      yield note
    }
  }
}
