import type { NoteEntry } from '#shared/notes/records'
import type { PageApi } from '../../base/bridge/desktop-api'

type NotesSource = Pick<PageApi, 'getSnapshot' | 'refresh' | 'hasWholeList'>

/** First those that the page has, then the others: after a start it gets them little by little. */
export async function* allNotes(api: NotesSource): AsyncGenerator<NoteEntry> {
  const known = new Set<string>()
  let read = api.getSnapshot
  for (let isWhole = false; !isWhole; read = api.refresh) {
    // Asked first: the last notes may arrive while those before them are dealt with.
    isWhole = api.hasWholeList('notes')
    const { notes } = await read()
    for (const note of notes) {
      if (known.has(note.sessionId)) continue
      known.add(note.sessionId)
      yield note
    }
  }
}
