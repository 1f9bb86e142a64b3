import { expect, test } from 'vitest'
import type { z } from 'zod'
import { probeWsConnectRequestSchema, replayAsrRequestSchema } from './records'

const replay = { sessionId: 's' }

test.each<[string, z.ZodType, unknown, unknown]>([
  ['runs', replayAsrRequestSchema, { ...replay, times: 20 }, { ...replay, times: 21 }],
  ['a delay', replayAsrRequestSchema, { ...replay, speakAtMs: 5000 }, { ...replay, speakAtMs: 5001 }],
  [
    'a time-out',
    probeWsConnectRequestSchema,
    { mode: 'tls-only', timeoutMs: 100 },
    { mode: 'tls-only', timeoutMs: 99 },
  ],
])('%s within its limits is accepted, one beyond them is refused', (_, schema, good, bad) =>
  expect([good, bad].map(value => schema.safeParse(value).success)).toEqual([true, false]),
)
