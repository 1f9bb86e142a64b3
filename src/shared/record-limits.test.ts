import { describe, expect, test } from 'vitest'
import type { z } from 'zod'
import {
  agentMemoryUpdateSchema,
  homeAgentConversationRecordSchema,
  homeAgentTimelineItemSchema,
  styleProfileUpdateSchema,
} from './agent/records'
import { dealerPaneStateSchema, dealerQueryOverridesSchema, dealerStressConfigSchema } from './dealer/records'
import { probeWsConnectRequestSchema, replayAsrRequestSchema } from './dev/records'
import { dictationSessionSchema, errorDetailsSchema } from './dictation/records'
import { phoneMicStoredDeviceSchema, phoneMicStoreSchema } from './phone-mic/records'
import { dictationStatsDaySchema, dictationStatsQuerySchema } from './statistics/records'

const session = {
  sessionId: 's',
  startedAt: '2026-01-01T00:00:00.000Z',
  platform: 'unknown',
  targetApp: 'Editor',
  audioDeviceId: 'default',
  mode: 'both',
  state: 'recording',
}
const device = { deviceId: 'd', key: 'sealed', pairedAt: '2026-01-01T00:00:00.000Z' }
const style = { styleInfluences: '', isEnabled: true }
const day = { date: '2026-01-01', words: 1, audioMs: 1, sessions: 1, level: 4 }

describe('values that must not pass', () => {
  const cases: [string, z.ZodType, unknown, unknown][] = [
    [
      'session length',
      dictationSessionSchema,
      { ...session, maxSessionSeconds: 60 },
      { ...session, maxSessionSeconds: 0 },
    ],
    [
      'memory',
      agentMemoryUpdateSchema,
      { memory: 'm'.repeat(4000), isEnabled: true },
      { memory: 'm'.repeat(4001), isEnabled: true },
    ],
    [
      'style context',
      styleProfileUpdateSchema,
      { ...style, additionalContext: 'c'.repeat(1000) },
      { ...style, additionalContext: 'c'.repeat(1001) },
    ],
    [
      'timeline role',
      homeAgentTimelineItemSchema,
      { id: 'i', createdAt: '', role: 'user', content: '' },
      { id: 'i', createdAt: '', role: 'system', content: '' },
    ],
    ['replay runs', replayAsrRequestSchema, { sessionId: 's', times: 20 }, { sessionId: 's', times: 21 }],
    [
      'replay delay',
      replayAsrRequestSchema,
      { sessionId: 's', speakAtMs: 5000 },
      { sessionId: 's', speakAtMs: 5001 },
    ],
    [
      'probe time-out',
      probeWsConnectRequestSchema,
      { mode: 'tls-only', timeoutMs: 100 },
      { mode: 'tls-only', timeoutMs: 99 },
    ],
    ['stress interval', dealerStressConfigSchema, { intervalMs: 60_000 }, { intervalMs: 999 }],
    ['stress prefix', dealerStressConfigSchema, { queryPrefix: 'q' }, { queryPrefix: '  ' }],
    ['site texts', dealerQueryOverridesSchema, { google: 'a' }, { google: ' ' }],
    ['stored device', phoneMicStoredDeviceSchema, device, { ...device, key: '' }],
    ['activity level', dictationStatsDaySchema, day, { ...day, level: 5 }],
    ['date', dictationStatsDaySchema, day, { ...day, date: '2026-1-01' }],
    ['days asked for', dictationStatsQuerySchema, {}, { days: 367 }],
    ['time zone asked for', dictationStatsQuerySchema, { tz: 'Europe/Paris' }, { tz: 'z'.repeat(65) }],
  ]
  test.each(cases)('%s', (_name, schema, good, bad) => {
    expect(schema.safeParse(good).success).toBe(true)
    expect(schema.safeParse(bad).success).toBe(false)
  })
})

test('a pane without its frame is refused', () =>
  expect(dealerPaneStateSchema.safeParse({ sourceId: 'google', title: 'Google' }).success).toBe(false))

test('a session that says little is a bound click dictation that inserts', () =>
  expect(dictationSessionSchema.parse(session)).toMatchObject({
    captureBinding: 'bound',
    trigger: 'click',
    purpose: 'dictation',
    action: 'insert',
  }))

test('details of an error keep what nobody here knows', () => {
  const details = { retry_after_sec: 2.2, region: 'eu' }
  expect(errorDetailsSchema.parse(details)).toEqual(details)
  expect(errorDetailsSchema.safeParse({ used: 'many' }).success).toBe(false)
})

test('a damaged port or device kind does not cost the paired devices', () => {
  expect(
    phoneMicStoreSchema.parse({ preferredPort: 70_000, devices: [{ ...device, kind: 'toaster' }] }),
  ).toMatchObject({
    preferredPort: 0,
    devices: [{ deviceId: 'd', kind: 'phone' }],
  })
})

test('a conversation is empty and idle until it says otherwise', () =>
  expect(homeAgentConversationRecordSchema.parse({ conversationId: 'c' })).toEqual({
    conversationId: 'c',
    title: '',
    items: [],
    lastServerSeq: 0,
    activeRun: false,
    updatedAt: '',
  }))
