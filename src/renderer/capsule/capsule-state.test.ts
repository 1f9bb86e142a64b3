/*
 * Checks, without rendering anything, how the capsule labels notes and files, which note an arrow
 * key reaches, and when a pointer movement counts as a drag or a scroll. Notes are partial objects
 * cast to `NoteEntry`.
 */
import { expect, test } from 'vitest'
import type { NoteEntry } from '#shared/notes/records'
import { attachmentExtensionLabel, capsuleNoteText, capsuleNoteTimeLabel, neighbourOf } from './capsule-state'
import { gestureOf } from './note-drag'

test('the first line of a note is its title, and attachments are left out of the text', () => {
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

test('a note that was changed today shows the time, an older one the day', () => {
  const label = (updatedAt: string) =>
    capsuleNoteTimeLabel({ updatedAt } as NoteEntry, 'en-GB', new Date('2026-03-05T20:00'))
  // The late note is barely 20 hours older than `now`, yet shows its day, since calendar days are
  // compared, not elapsed time.
  expect([label('2026-03-05T09:05'), label('2026-03-04T23:59')]).toEqual(['09:05', '4 Mar'])
})

test('the arrow keys stop at the ends of the list, and start with the first note', () => {
  const notes = ['a', 'b'].map(sessionId => ({ sessionId }) as NoteEntry)
  const found = (selectedId: string | null, step: 1 | -1) => neighbourOf(notes, selectedId, step)?.sessionId
  // An id that isn't in the list, like 'gone', counts as no selection.
  expect([found('a', 1), found('b', 1), found('a', -1), found(null, -1), found('gone', 1)]).toEqual([
    ...['b', 'b', 'a', 'a', 'a'],
  ])
})

// A tie beyond the threshold is a drag (-9, 9); exactly 8 px is still a click.
test.each([
  [10, 6, 'drag'],
  [-9, 9, 'drag'],
  [6, 10, 'scroll'],
  [8, 8, null],
])('a drag by %i px across and %i px down means: %s', (dx, dy, meaning) =>
  expect(gestureOf(dx, dy)).toBe(meaning),
)
