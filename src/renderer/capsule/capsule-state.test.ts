import { expect, test } from 'vitest'
import type { NoteEntry } from '#shared/notes/records'
import { attachmentExtensionLabel, capsuleNoteText, capsuleNoteTimeLabel, neighbourOf } from './capsule-state'
import { pullMeaning } from './note-drag'

test('a note is shown with its lines, of which the first is the title, and without its files', () => {
  const finalText =
    '<p></p><h1>A &amp; B</h1><p></p><ol><li><p>one</p></li><li><p>two</p></li></ol><div class="note-att-card">x</div>'
  expect(capsuleNoteText({ finalText } as NoteEntry)).toEqual({ title: 'A & B', rest: '1. one\n2. two' })
})

test.each([
  ['photo.jpeg', 'JPEG'],
  ['site.backup', 'BACK'],
  ['notes', 'FILE'],
  ['notes.', 'FILE'],
])('the tile of %s says %s', (fileName, label) => expect(attachmentExtensionLabel(fileName)).toBe(label))

test('a note of today tells its time, an older one its day', () => {
  const label = (updatedAt: string) =>
    capsuleNoteTimeLabel({ updatedAt } as NoteEntry, 'en-GB', new Date('2026-03-05T20:00'))
  expect([label('2026-03-05T09:05'), label('2026-03-04T23:59')]).toEqual(['09:05', '4 Mar'])
})

test('the arrows stop at the ends, and begin with the first note', () => {
  const notes = ['a', 'b'].map(sessionId => ({ sessionId }) as NoteEntry)
  const found = (selectedId: string | null, step: 1 | -1) => neighbourOf(notes, selectedId, step)?.sessionId
  expect([found('a', 1), found('b', 1), found('a', -1), found(null, -1), found('gone', 1)]).toEqual([
    ...['b', 'b', 'a', 'a', 'a'],
  ])
})

test.each([
  [10, 6, 'drag'],
  [-9, 9, 'drag'],
  [6, 10, 'scroll'],
  [8, 8, null],
])('a pull by %i across and %i down means: %s', (dx, dy, meaning) =>
  expect(pullMeaning(dx, dy)).toBe(meaning),
)
