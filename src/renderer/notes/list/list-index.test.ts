/*
 * Checks what the notes list derives from its entries: title, excerpt, date label, order and
 * filtering, plus the reuse of records. The tests make entries with `note`, turn them into records
 * with `buildNoteListRecords`, and hand those to the sorting or filtering function where one is
 * under test. Results are compared by `sessionId`, so a failure names the notes that are misplaced
 * or missing.
 */
import { expect, test } from 'vitest'
import { type NoteEntry, noteEntrySchema } from '#shared/notes/records'
import {
  buildNoteListRecords,
  filterNoteListRecords,
  type NoteListFilter,
  sortNoteListRecords,
} from './list-index'

/**
 * The schema parses the defaults merged with `members`, so a case names only the values it is
 * about.
 */
const note = (sessionId: string, members: Partial<NoteEntry> = {}): NoteEntry =>
  noteEntrySchema.parse({
    sessionId,
    createdAt: '2026-03-01T10:00:00Z',
    rawText: '',
    finalText: '',
    ...members,
  })

test('the first line of a note is its title, and the beginning of the rest its excerpt', () => {
  const body = `<h1> Trip </h1><p></p><p>to&nbsp;R&amp;D:</p><ul><li><p>one</p></li><li><p>${'x'.repeat(200)}</p></li></ul>`
  const [record] = buildNoteListRecords([note('n', { finalText: body })], 'en-US')
  // `to R&D: one · ` has 14 characters, and 146 of the 200 x's fill the excerpt up to 160.
  expect([record!.title, record!.excerpt]).toEqual(['Trip', `to R&D: one · ${'x'.repeat(146)}`])
})

// These beginnings are 14,000 and 10,007 characters long and hold no words, so the title has to be
// found behind them.
test.each([
  ['with its words at the end', '<p></p>'.repeat(2000)],
  ['of one paragraph', `<p>${' '.repeat(10_000)}</p>`],
])('a long note %s has a title and an excerpt', (_, beginning) => {
  const finalText = `${beginning}<h2>Title</h2><p>More</p>`
  const [record] = buildNoteListRecords([note('n', { finalText })], 'en-US')
  expect([record!.title, record!.excerpt]).toEqual(['Title', 'More'])
})

test('an unchanged note keeps its record until the language changes', () => {
  const notes = [note('n')]
  const [english] = buildNoteListRecords(notes, 'en-US')
  expect(buildNoteListRecords(notes, 'en-US')[0]).toBe(english)
  const [chinese] = buildNoteListRecords(notes, 'zh-CN')
  // The label also holds the time, which depends on the local time zone, so only the part before
  // the first comma or space is compared.
  expect([english!.dateLabel, chinese!.dateLabel].map(label => label.split(/[, ]/)[0])).toEqual([
    '3/1/2026',
    '2026/3/1',
  ])
})

test('pinned notes come first, then the newest; a note without a readable date comes last', () => {
  const records = buildNoteListRecords(
    [
      note('undated', { createdAt: 'long ago' }),
      note('old', { updatedAt: '2026-03-02T10:00:00Z' }),
      note('new', { createdAt: '2026-03-01T11:00:00Z' }),
      note('pinned', { isPinned: true, createdAt: '2025-01-01T10:00:00Z' }),
    ],
    'en-US',
  )
  const sorted = (mode: 'updated' | 'created') =>
    sortNoteListRecords(records, mode).map(({ sessionId }) => sessionId)
  // "old" was created an hour before "new" but changed a day later, so the two swap places between
  // the modes. The unreadable date counts as 0 and sorts last.
  expect(sorted('updated')).toEqual(['pinned', 'old', 'new', 'undated'])
  expect(sorted('created')).toEqual(['pinned', 'new', 'old', 'undated'])
})

// "pm" has no digit, so dates aren't compared with it. With `4/7` and a set of ids, "a" comes from
// the set and "c" from its date label.
test.each<[string, Partial<NoteListFilter>, string[]]>([
  ['nothing', {}, ['a', 'b', 'c']],
  ['words in any case', { query: ' GREEN tea ' }, ['b']],
  ['what was recognised', { query: 'grean' }, ['b']],
  ['the date', { query: '4/7/2026' }, ['c']],
  ['half of all times', { query: 'pm' }, []],
  ['what the store has found, or the date', { query: '4/7', matchSessionIds: new Set(['a']) }, ['a', 'c']],
  ['a folder', { folderFilter: 'f' }, ['a']],
  ['no folder', { folderFilter: 'uncategorized' }, ['b', 'c']],
  ['a colour', { colorFilter: 'red' }, ['c']],
  ['a folder, in the trash, where there are none', { folderFilter: 'f', viewMode: 'trash' }, ['a', 'b', 'c']],
])('notes filtered by %s', (_, filter, found) => {
  const records = buildNoteListRecords(
    [
      note('a', { folderId: 'f', finalText: '<p>black tea</p>' }),
      note('b', { rawText: 'Grean tea', finalText: '<p>Green tea</p>' }),
      note('c', { colorTag: 'red', updatedAt: '2026-04-07T12:00:00Z' }),
    ],
    'en-US',
  )
  const all = {
    query: '',
    matchSessionIds: null,
    viewMode: 'notes',
    folderFilter: 'all',
    colorFilter: 'all',
  } as const
  expect(filterNoteListRecords(records, { ...all, ...filter }).map(({ sessionId }) => sessionId)).toEqual(
    found,
  )
})
