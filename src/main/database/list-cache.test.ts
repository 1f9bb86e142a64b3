/*
 * Checks which objects the lists of the repositories reuse after a change and which they replace.
 * Each test starts with a new in-memory database that has three notes, each with one attachment,
 * and three history entries. `toBe` compares identity, which shows that something was reused,
 * while `toEqual` compares content.
 */
import type { Database } from 'better-sqlite3'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { historyEntrySchema } from '#shared/history/records'
import type { NoteEntry } from '#shared/notes/records'
import { AttachmentsRepository } from './attachments-repository'
import { openInMemoryDatabase } from './connection'
import { FoldersRepository } from './folders-repository'
import { HistoryRepository } from './history-repository'
import { NotesRepository } from './notes-repository'

let db: Database
let notes: NotesRepository
let history: HistoryRepository
let folders: FoldersRepository

beforeEach(() => {
  db = openInMemoryDatabase()
  notes = new NotesRepository(() => db)
  history = new HistoryRepository(() => db)
  folders = new FoldersRepository(() => db)
  // The attachment ids, such as `of b`, are derived from the note ids, so a test can address the
  // attachment of a given note.
  for (const id of ['a', 'b', 'c']) {
    notes.append({ ...note(id), attachments: [attachment(`of ${id}`)] })
    history.append(entry(id))
  }
})
afterEach(() => db.close())

const time = '2026-01-01T00:00:00.000Z'
const note = (sessionId: string): NoteEntry => ({
  sessionId,
  createdAt: time,
  rawText: '',
  finalText: sessionId,
  hasAudio: true,
  colorTag: 'blue',
  attachments: [],
})
const attachment = (id: string) => ({
  id,
  kind: 'file' as const,
  fileName: id,
  filePath: id,
  mimeType: '',
  sizeBytes: null,
  width: null,
  height: null,
  createdAt: time,
})
const entry = (sessionId: string) =>
  historyEntrySchema.parse({
    sessionId,
    createdAt: time,
    target: {},
    state: 'done',
    rawText: '',
    finalText: '',
    model: '',
  })

test('a list stays the same object until one of its entries changes', () => {
  // The lists must be read before the changes, or there would be no earlier objects to compare
  // with.
  const before = [notes.list(), history.list(), folders.list()]
  folders.create('Ideas')
  expect(notes.list()).toBe(before[0])
  expect(history.list()).toBe(before[1])
  expect(folders.list()).not.toBe(before[2])
  // Neither call changes the content of a list: `note` has already set the colour to blue, and no
  // history entry has the id `unknown`.
  notes.updateColor('a', 'blue')
  history.softDelete('unknown')
  expect(notes.list()).toBe(before[0])
  expect(history.list()).toBe(before[1])
})

// Each case alters note `b` by another route. Deleting the attachment doesn't go through `notes`
// at all, yet its list has to follow.
test.each<[string, () => unknown]>([
  ['a text', () => notes.updateText('b', 'edited')],
  ['an attachment', () => new AttachmentsRepository(() => db).hardDelete('of b')],
  ['a folder', () => notes.updateFolder('b', folders.create('Ideas').id)],
  ['the trash', () => notes.softDelete('b')],
  ['a deletion', () => notes.hardDelete('b')],
])('a change (%s) replaces only its own note, and leaves the previous list as it was', (_, change) => {
  const before = notes.list()
  // A deep copy of the content, because `before` itself would change along with its entries if the
  // update wrote into them.
  const copy = structuredClone(before)
  change()
  const after = notes.list()
  // A repository that hasn't read anything yet supplies the expected content, so the partly reused
  // list must equal a newly read one.
  expect(after).toEqual(new NotesRepository(() => db).list())
  expect(after).not.toEqual(copy)
  expect(before).toEqual(copy)
  for (const id of ['a', 'c']) {
    expect(after.find(({ sessionId }) => sessionId === id)).toBe(
      before.find(({ sessionId }) => sessionId === id),
    )
  }
})

// The list is read while `b` is in the folder, so the last check fails if that state is kept.
// Three nulls also show that no note is deleted with its folder.
test('deleting a folder updates the notes that were in it', () => {
  const { id } = folders.create('Ideas')
  notes.updateFolder('b', id)
  expect(notes.list()).toContainEqual(expect.objectContaining({ folderId: id }))
  folders.remove(id)
  expect(notes.list().map(({ folderId }) => folderId)).toEqual([null, null, null])
})

// The read inside the transaction sees `half`, but `ListCache` doesn't hold it. The id of `b`
// stays marked as changed after the rollback, so the next read compares the row with the held
// entry, finds them equal and returns the first array again.
test('changes of a transaction that is rolled back disappear from the list', () => {
  const before = notes.list()
  const failing = db.transaction(() => {
    notes.updateText('b', 'half')
    expect(notes.list()).toContainEqual(expect.objectContaining({ finalText: 'half' }))
    throw new Error('taken back')
  })
  expect(failing).toThrow('taken back')
  expect(notes.list()).toBe(before)
})
