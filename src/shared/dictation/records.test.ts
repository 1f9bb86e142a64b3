import { expect, test } from 'vitest'
import { dictationSessionSchema, errorDetailsSchema } from './records'

const session = {
  sessionId: 's',
  startedAt: '2026-01-01T00:00:00.000Z',
  platform: 'unknown',
  targetApp: 'Editor',
  audioDeviceId: 'default',
  mode: 'both',
  state: 'recording',
}

test('missing fields of a session stand for a dictation that is started by a click and inserts its text', () =>
  expect(dictationSessionSchema.parse(session)).toMatchObject({
    captureBinding: 'bound',
    trigger: 'click',
    purpose: 'dictation',
    action: 'insert',
  }))

test.each([
  [60, true],
  [0, false],
])('a limit of %s seconds for a session is accepted: %s', (maxSessionSeconds, accepted) =>
  expect(dictationSessionSchema.safeParse({ ...session, maxSessionSeconds }).success).toBe(accepted),
)

test('error details keep fields that this version doesn’t know', () => {
  const details = { retry_after_sec: 2.2, region: 'eu' }
  expect(errorDetailsSchema.parse(details)).toEqual(details)
  expect(errorDetailsSchema.safeParse({ used: 'many' }).success).toBe(false)
})
