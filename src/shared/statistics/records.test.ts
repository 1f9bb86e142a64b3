/*
 * Checks the limits of the statistics schemas with pairs of values, one allowed and one just
 * beyond.
 */
import { expect, test } from 'vitest'
import type { z } from 'zod'
import { dictationStatsDaySchema, dictationStatsQuerySchema } from './records'

const day = { date: '2026-01-01', words: 1, audioMs: 1, sessions: 1, level: 4 }

// Each bad day differs from the good one in a single field, so only that field can cause the
// failure. An empty query passes because both members are optional.
test.each<[string, z.ZodType, unknown, unknown]>([
  ['an activity level', dictationStatsDaySchema, day, { ...day, level: 5 }],
  ['a date', dictationStatsDaySchema, day, { ...day, date: '2026-1-01' }],
  ['a number of days', dictationStatsQuerySchema, {}, { days: 367 }],
  ['a time zone', dictationStatsQuerySchema, { tz: 'Europe/Paris' }, { tz: 'z'.repeat(65) }],
])('%s within its limits passes, one beyond them does not', (_, schema, good, bad) =>
  expect([good, bad].map(value => schema.safeParse(value).success)).toEqual([true, false]),
)
