import path from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import type { DictationSession } from '#shared/dictation/records'
import type { AppSnapshot } from '#shared/snapshot/records'
import { SourcePage } from '../../../test/support/source-page'
import { sampleSession, sampleSnapshot } from '../../main/base/testing/sample-snapshot'

let page: SourcePage
beforeAll(async () => {
  page = await SourcePage.open(path.join(import.meta.dirname, '../../../test/pages/hud.tsx'))
})
afterAll(() => page?.close())

const show = (members: Partial<AppSnapshot>) => page.call('show', sampleSnapshot(members))
const showSession = (members: Partial<DictationSession>) => show({ activeSession: sampleSession(members) })
const read = () => page.call('read')
const phase = () => page.call('phase')

test('the HUD appears as soon as a dictation starts, and reads the sound level once the microphone is open', async () => {
  await showSession({ state: 'starting', captureBinding: 'pending' })
  await expect.poll(read).toBe('[Finish dictation]')
  expect(await page.call('forgetPolls')).toEqual([])
  await showSession({ sessionId: 'bound' })
  await expect.poll(() => page.call('forgetPolls')).toContain('bound')
})

test('while the HUD fades out, it keeps its last text and no longer reads the sound level', async () => {
  await showSession({ state: 'recording' })
  await showSession({ state: 'inserting' })
  await expect.poll(read).toBe('Typing')
  await page.call('forgetPolls')
  await show({})
  await expect.poll(phase).toBe('exiting')
  expect(await read()).toBe('Typing')
  await expect.poll(phase).toBe('hidden')
  expect([await read(), await page.call('forgetPolls')]).toEqual(['', []])
})

test('a HUD that is fading out comes back with the next dictation', async () => {
  await showSession({ state: 'inserting' })
  await show({})
  await expect.poll(phase).toBe('exiting')
  await showSession({ state: 'starting' })
  await expect.poll(phase).toBe('visible')
})

test('the button for a retry disappears when the text has expired', async () => {
  const retryUntil = (expiresAt: number) =>
    show({
      hudNotice: { kind: 'error', message: 'Not polished', presentation: 'hud' },
      retryablePolish: { sessionId: 'session-1', expiresAt },
    })
  await retryUntil(Date.now() + 600_000)
  await expect.poll(read).toBe('Not polished [Retry cleanup]')
  const soon = Date.now() + 600
  await retryUntil(soon)
  await expect.poll(read).toBe('Not polished')
  expect(Date.now()).toBeGreaterThanOrEqual(soon)
})
