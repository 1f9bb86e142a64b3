import { expect, test } from 'vitest'
import { exportNotesMarkdownBatchPayloadSchema, noteEntrySchema, noteSearchRequestSchema } from './records'

test('a bare note of an older version is blue, with a recording and without attachments', () => {
  const note = { sessionId: 'n', createdAt: '2026-01-01T00:00:00.000Z', rawText: '', finalText: '<p></p>' }
  expect(noteEntrySchema.parse(note)).toEqual({ ...note, colorTag: 'blue', hasAudio: true, attachments: [] })
})

test.each([
  [0, false],
  [1000, true],
  [1001, false],
])('a search for %s notes is accepted: %s', (limit, accepted) =>
  expect(noteSearchRequestSchema.safeParse({ query: 'a', limit }).success).toBe(accepted),
)

test('an export of no notes is refused', () =>
  expect(exportNotesMarkdownBatchPayloadSchema.safeParse({ items: [] }).success).toBe(false))
