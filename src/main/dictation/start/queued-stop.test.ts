import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { cancelSession, startSession, stopSession } from '../../base/host'
import { mainState } from '../../base/state'
import { FakeDictation } from '../testing/fake-dictation'

const RELEASE = '/sessions/session-1/release-capture'

let dictation: FakeDictation
beforeEach(() => {
  for (const method of ['info', 'warn', 'error'] as const) vi.spyOn(console, method).mockReturnValue()
  dictation = new FakeDictation()
  dictation.settings.recordingSoundEnabled = false
  dictation.start()
})
afterEach(async () => {
  await dictation.remove()
  vi.restoreAllMocks()
})

test('a stop before the microphone is open closes it as soon as it is, and gives the sound back', async () => {
  const starting = startSession()
  await stopSession('click')
  await starting
  expect(mainState.activeSession).toMatchObject({ state: 'starting', stopQueued: true })
  await vi.waitFor(() => expect(dictation.asked('/system-audio/restore')).toBe(1))
  expect(dictation.asked(RELEASE)).toBe(1)

  dictation.becomeReady()
  await vi.waitFor(() => expect(dictation.asked('/sessions/session-1/stop')).toBe(1))
  expect(mainState.dictation?.queuedStop).toBeNull()
})

test('a stop of an earlier dictation doesn’t stop this one', async () => {
  const first = startSession().catch(() => {})
  await stopSession('click')
  await cancelSession()
  await first
  const { sessionId } = await startSession()
  dictation.becomeReady(sessionId)
  expect(mainState.activeSession).toMatchObject({ state: 'recording' })
})

test('a cancel ends the recording once, for everybody who asks, and leaves nothing behind', async () => {
  await startSession()
  dictation.becomeReady()
  await vi.waitFor(() => expect(dictation.isSilent).toBe(true))
  await Promise.all([cancelSession(), cancelSession()])
  expect(dictation.asked('/sessions/session-1/cancel')).toBe(1)
  expect(mainState).toMatchObject({ activeSession: null, powerSaveBlockerId: null })
  await vi.waitFor(() => expect(dictation.asked('/system-audio/restore')).toBe(1))
})

test('a dictation that begins while the last one is being given up gets a microphone of its own', async () => {
  await startSession()
  const [, next] = await Promise.all([cancelSession(), startSession()])
  expect(dictation.asked('/sessions/start')).toBe(2)
  expect(mainState).toMatchObject({
    activeSession: { sessionId: next.sessionId },
    dictation: { phase: 'running' },
  })
})
