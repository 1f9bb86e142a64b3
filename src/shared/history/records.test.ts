/*
 * Checks which defaults historyEntrySchema fills in, and that it refuses negative or fractional
 * durations.
 */
import { expect, test } from 'vitest'
import { historyEntrySchema } from './records'

/**
 * Holds just the fields without a default. The empty target is filled in by its own schema.
 */
const entry = {
  sessionId: 'h',
  createdAt: '2026-01-01T00:00:00.000Z',
  target: {},
  state: 'done',
  rawText: 'a',
  finalText: 'a',
  model: 'online-asr',
}

test('missing fields of an old entry stand for a text that was inserted verbatim, without an error', () => {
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
