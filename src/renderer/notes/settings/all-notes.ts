import type { NoteEntry } from '#shared/notes/records'
import type { PageApi } from '../../base/bridge/desktop-api'

type NotesSource = Pick<PageApi, 'getSnapshot' | 'refresh' | 'hasWholeList'>

/** Yields the notes that the page has, then all others: after a start, notes reach the page in portions. */
export async function* allNotes(api: NotesSource): AsyncGenerator<NoteEntry> {
  const known = new Set<string>()
  let read = api.getSnapshot
  for (let isWhole = false; !isWhole; read = api.refresh) {
    // Checked before reading, since the last notes may arrive while the caller processes those before them.
    isWhole = api.hasWholeList('notes')
    const { notes } = await read()
    for (const note of notes) {
      if (known.has(note.sessionId)) continue
      known.add(note.sessionId)
      yield note
    }
  }
}
