import { expect, test } from 'vitest'
import type { NoteEntry } from '#shared/notes/records'
import { sampleSnapshot } from '../../main/base/testing/sample-snapshot'
import { findCreatedNote } from './create-note'

const note = (sessionId: string, minute: number, rawText = '') =>
  ({ sessionId, createdAt: `2026-03-01T10:0${minute}:00.000Z`, rawText }) as NoteEntry

const known = note('known', 1)
const created = note('created', 5)

test.each([
  ['a dictated note that arrived meanwhile', [note('dictated', 6, 'we meet'), created, known]],
  ['an older note that is only loaded now', [note('older', 0), known, created]],
  ['a note that is pinned or dated ahead', [note('known', 9), created]],
])('the new note is not confused with %s', (_what, notes) => {
  expect(findCreatedNote([known], sampleSnapshot({ notes }))).toBe(created)
})

test('no note is found when none was created', () => {
  expect(findCreatedNote([known], sampleSnapshot({ notes: [known] }))).toBeUndefined()
})
