import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { cancelSession, startSession } from '../../base/host'
import { queuePendingStop } from '../../base/session-lifecycle'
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
  queuePendingStop('click', 'hotkey-press')
  await starting
  expect(mainState.activeSession).toMatchObject({ state: 'starting', stopQueued: true })
  await vi.waitFor(() => expect(dictation.asked('/system-audio/restore')).toBe(1))
  expect(dictation.asked(RELEASE)).toBe(1)
  expect(mainState.activeSystemAudioMute).toBeNull()

  dictation.becomeReady()
  await vi.waitFor(() => expect(dictation.asked('/sessions/session-1/stop')).toBe(1))
  expect(mainState.queuedPendingStopTrigger).toBeNull()
})

test('a stop of an earlier dictation doesn’t stop this one', async () => {
  const stop = { lifecycleToken: mainState.sessionLifecycleToken, activeSessionId: null }
  await startSession()
  mainState.queuedPendingStopTrigger = { ...queuePendingStop('click', 'ipc-stop'), ...stop }
  dictation.becomeReady()
  expect(mainState).toMatchObject({
    activeSession: { state: 'recording' },
    queuedPendingStopTrigger: null,
    stopping: false,
  })
})

test('a cancel ends the recording once, for everybody who asks, and leaves nothing behind', async () => {
  await startSession()
  dictation.becomeReady()
  await vi.waitFor(() => expect(mainState.activeSystemAudioMute).not.toBeNull())
  await Promise.all([cancelSession(), cancelSession()])
  expect(dictation.asked('/sessions/session-1/cancel')).toBe(1)
  expect(mainState).toMatchObject({ activeSession: null, stopping: false, powerSaveBlockerId: null })
  await vi.waitFor(() => expect(dictation.asked('/system-audio/restore')).toBe(1))
})

test('a dictation that begins while the last one is being given up gets a microphone of its own', async () => {
  await startSession()
  const [, next] = await Promise.all([cancelSession(), startSession()])
  expect(dictation.asked('/sessions/start')).toBe(2)
  expect(mainState).toMatchObject({ activeSession: { sessionId: next.sessionId }, stopping: false })
})
