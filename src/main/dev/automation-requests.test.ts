import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { RequestArguments, RequestKey } from '#shared/ipc/contract'
import { startSession } from '../base/host'
import { mainState } from '../base/state'
import { sampleSnapshot } from '../base/testing/sample-snapshot'
import { interruptedDictation } from '../dictation/ending/abandoned-capture'
import { FakeDictation, heldAnswer } from '../dictation/testing/fake-dictation'
import { automationRequests } from './automation-requests'

let dictation: FakeDictation
const warm = { resetWarmSession() {}, stopWarmSessionManager: vi.fn(), triggerWarmRefresh: async () => {} }

beforeEach(() => {
  for (const method of ['info', 'warn'] as const) vi.spyOn(console, method).mockReturnValue()
  dictation = new FakeDictation()
  dictation.settings.recordingSoundEnabled = false
  dictation.start()
  mainState.lastBroadcastedSnapshot = sampleSnapshot()
})
afterEach(async () => {
  await dictation.remove()
  vi.restoreAllMocks()
})

async function ask<Key extends RequestKey>(key: Key, ...args: RequestArguments<Key>): Promise<unknown> {
  const requests = automationRequests({ runtime: dictation.runtime, warm } as never)
  return (requests as Record<string, unknown> as Record<Key, (...args: unknown[]) => unknown>)[key](
    null,
    ...args,
  )
}

test('clearing the state while the microphone opens restores the sound and cancels the recording', async () => {
  const opening = heldAnswer<void>()
  const open = dictation.program.answers['/sessions/start'] as () => object
  dictation.program.answers['/sessions/start'] = () => opening.answer.then(open)
  const starting = startSession().catch(() => {})
  await vi.waitFor(() => expect(dictation.asked('/system-audio/mute')).toBe(1))

  await ask('devClearState')
  opening.give()
  await starting
  await vi.waitFor(() => {
    expect(dictation.asked('/system-audio/restore')).toBe(1)
    expect(dictation.asked('/sessions/session-1/cancel')).toBe(1)
  })
  expect(mainState).toMatchObject({ activeSession: null, pendingHudSession: null })
  expect(warm.stopWarmSessionManager).toHaveBeenCalled()
})

test('a simulated dictation ends a real one, is replaced by the next, and never gets into the history', async () => {
  await startSession()
  await ask('devSetHudState', { state: 'recording', partialText: 'so we' })
  expect(dictation.asked('/sessions/session-1/cancel')).toBe(1)
  expect(mainState).toMatchObject({ activeSession: { state: 'recording' }, activePartialText: 'so we' })
  expect(interruptedDictation()).toBeNull()

  await ask('devSetHudState', { state: 'correcting' })
  expect(mainState).toMatchObject({ activeSession: { state: 'correcting' }, activePartialText: null })
  expect(dictation.program.asked.filter(({ path }) => path.endsWith('/cancel'))).toHaveLength(1)
})

test('a script can let the retry of a failed polish expire', async () => {
  expect(await ask('devExpireRetry')).toEqual({ ok: false, reason: 'no-retry' })
  await ask('devInjectPolishError', { fakeText: 'so we meet', message: 'busy' })
  expect(mainState).toMatchObject({ hudNotice: { message: 'AI cleanup failed: busy' }, activeSession: null })
  await ask('devExpireRetry')
  expect(mainState.retryablePolish).toMatchObject({ fallbackText: 'so we meet' })
  expect(mainState.retryablePolish!.expiresAt).toBeLessThan(Date.now())
})

test('outside the automation mode no script can simulate keys', async () => {
  const pressed = vi.fn()
  dictation.runtime.on('hotkey-pressed', pressed)
  await expect(ask('devEmitHotkeyPressed')).rejects.toThrow(
    'nuv:__dev:emit-hotkey-pressed is only available in E2E mode',
  )
  expect(pressed).not.toHaveBeenCalled()
})
