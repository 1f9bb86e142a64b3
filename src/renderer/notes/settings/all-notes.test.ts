import { expect, test } from 'vitest'
import { noteEntrySchema } from '#shared/notes/records'
import { sampleSnapshot } from '../../../main/base/testing/sample-snapshot'
import { allNotes } from './all-notes'

test('all notes are read, including those that arrive while the first ones are processed', async () => {
  const notes = ['a', 'b', 'c', 'd'].map(sessionId =>
    noteEntrySchema.parse({ sessionId, createdAt: '', rawText: '', finalText: '' }),
  )
  let arrived = 1
  const read = async () => sampleSnapshot({ notes: notes.slice(0, arrived) })
  const source = { getSnapshot: read, refresh: read, hasWholeList: () => arrived === notes.length }
  const seen: string[] = []
  for await (const { sessionId } of allNotes(source)) {
    seen.push(sessionId)
    arrived = Math.min(notes.length, arrived + 2)
  }
  expect(seen).toEqual(['a', 'b', 'c', 'd'])
})
