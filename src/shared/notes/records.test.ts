import { describe, expect, test } from 'vitest'
import {
  exportNotesMarkdownBatchPayloadSchema,
  historyEntrySchema,
  noteEntrySchema,
  noteSearchRequestSchema,
} from './records'

describe('records written by older versions', () => {
  test('a bare note is blue, with a recording and without attachments', () => {
    const note = { sessionId: 'n', createdAt: '2026-01-01T00:00:00.000Z', rawText: '', finalText: '<p></p>' }
    expect(noteEntrySchema.parse(note)).toEqual({
      ...note,
      colorTag: 'blue',
      hasAudio: true,
      attachments: [],
    })
  })

  const entry = {
    sessionId: 'h',
    createdAt: '2026-01-01T00:00:00.000Z',
    target: {},
    state: 'done',
    rawText: 'a',
    finalText: 'a',
    model: 'online-asr',
  }

  test('a bare history entry was inserted verbatim, without a failure', () => {
    expect(historyEntrySchema.parse(entry)).toMatchObject({
      target: { processName: 'Unknown App', isEditable: true, focusToken: 'unknown' },
      corrected: false,
      error: null,
      outputMode: 'verbatim',
      correctionFailed: false,
      hasAudio: true,
      action: 'insert',
    })
  })

  test.each([-1, 1.5])('a recording of %s ms is refused', durationMs =>
    expect(historyEntrySchema.safeParse({ ...entry, durationMs }).success).toBe(false),
  )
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
