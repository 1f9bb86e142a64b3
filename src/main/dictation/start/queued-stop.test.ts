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

test('after a stop during the start, the microphone closes as soon as it is open, and the speakers are unmuted', async () => {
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

test('a stop that was queued for a cancelled dictation does not stop the next one', async () => {
  const first = startSession().catch(() => {})
  await stopSession('click')
  await cancelSession()
  await first
  const { sessionId } = await startSession()
  dictation.becomeReady(sessionId)
  expect(mainState.activeSession).toMatchObject({ state: 'recording' })
})

test('two simultaneous cancels end the recording once and unmute the speakers', async () => {
  await startSession()
  dictation.becomeReady()
  await vi.waitFor(() => expect(dictation.isSilent).toBe(true))
  await Promise.all([cancelSession(), cancelSession()])
  expect(dictation.asked('/sessions/session-1/cancel')).toBe(1)
  expect(mainState).toMatchObject({ activeSession: null, powerSaveBlockerId: null })
  await vi.waitFor(() => expect(dictation.asked('/system-audio/restore')).toBe(1))
})

test('a dictation that starts while the previous one is being cancelled opens the microphone again', async () => {
  await startSession()
  const [, next] = await Promise.all([cancelSession(), startSession()])
  expect(dictation.asked('/sessions/start')).toBe(2)
  expect(mainState).toMatchObject({
    activeSession: { sessionId: next.sessionId },
    dictation: { phase: 'running' },
  })
})
