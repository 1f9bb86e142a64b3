/*
 * Checks the headings and row dates against a fixed local midnight, 10 March 2026, so neither the
 * clock nor the time zone of the machine decides the result.
 */
import { expect, test } from 'vitest'
import type { NoteEntry } from '#shared/notes/records'
import { buildNoteListRecords } from './list-index'
import { formatNoteRowDate, groupNotesByRecency } from './recency'

const today = new Date(2026, 2, 10).getTime()
const at = (day: number, hour: number) => new Date(2026, 2, day, hour).toISOString()
/**
 * Nothing is sorted here, and only neighbours share a group, so cases must list their notes in
 * display order.
 */
const group = (...notes: Partial<NoteEntry>[]) =>
  groupNotesByRecency(buildNoteListRecords(notes as NoteEntry[], 'en-US'), today).map(
    ({ label, records }) => [label, records.length],
  )

test('notes are grouped by the day of their last change, below the pinned ones', () => {
  expect(
    group(
      { createdAt: at(1, 9), isPinned: true },
      { createdAt: at(1, 9), updatedAt: at(10, 0) },
      { createdAt: at(9, 23) },
      { createdAt: at(9, 0) },
      { createdAt: at(8, 23) },
    ),
  ).toEqual([
    ['已置顶', 1],
    ['今天', 1],
    ['昨天', 2],
    ['更早', 1],
  ])
})

test('a list with only old notes has no heading', () => {
  expect(group({ createdAt: at(1, 9) }, { createdAt: at(2, 9) })).toEqual([[null, 2]])
})

// The year appears once a note is older than the same day a year ago: 10 March 2025 goes without
// it, 9 March has it.
test.each([
  [at(10, 8), '08:00'],
  [at(9, 0), '00:00'],
  [at(8, 23), '3/8'],
  [new Date(2025, 2, 10).toISOString(), '3/10'],
  [new Date(2025, 2, 9, 23).toISOString(), '3/9/2025'],
])('the row of a note from %s shows %s', (iso, text) => {
  expect(formatNoteRowDate(iso, 'en-US', today)).toBe(text)
})
