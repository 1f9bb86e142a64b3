import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import { cancelSession, startSession, stopSession } from '../../base/host'
import { mainState } from '../../base/state'
import { FakeDictation, heldAnswer } from '../testing/fake-dictation'

let dictation: FakeDictation
let isRecorded: boolean
beforeEach(async () => {
  for (const method of ['info', 'warn', 'error'] as const) vi.spyOn(console, method).mockReturnValue()
  dictation = new FakeDictation()
  dictation.settings.recordingSoundEnabled = false
  isRecorded = true
  dictation.collaborators.recordings.hasRecording = () => isRecorded
  dictation.start()
  await startSession()
  dictation.becomeReady()
  await vi.waitFor(() => expect(dictation.isSilent).toBe(true))
  dictation.hear('so we')
})
afterEach(async () => {
  await dictation.remove()
  vi.restoreAllMocks()
})

const history = () => vi.mocked(dictation.collaborators.history.append).mock.calls.map(([entry]) => entry)
const close = (code: number, reason = '') =>
  dictation.runtime.emit('ws-close', { sessionId: 'session-1', code, reason } as never)

describe('a speech stream that ends while the user speaks', () => {
  test('closes the microphone, and the user can request the polished text', async () => {
    close(1000)
    expect(mainState.activeSession?.state).toBe('idle-recovered')
    expect(mainState.retryablePolish).toMatchObject({ backendSessionId: 'backend-1', fallbackText: 'so we' })
    await vi.waitFor(() => expect(dictation.isSilent).toBe(false))
    await vi.waitFor(() => expect(history()).toMatchObject([{ state: 'error', rawText: 'so we' }]))
    expect(dictation.asked('/sessions/session-1/release-capture')).toBe(1)
    expect(dictation.asked('/sessions/session-1/cancel')).toBe(0)

    await stopSession('click')
    expect(mainState).toMatchObject({ activeSession: null, retryablePolish: { fallbackText: 'so we' } })
    expect(dictation.asked('/sessions/session-1/stop')).toBe(0)
  })

  test('saves the text and the recording in the history if it ended with an error', async () => {
    dictation.runtime.emit('session-streaming-ended', {
      sessionId: 'session-1',
      engine: 'online-asr',
      reason: 'server_error',
      finalText: 'so we meet',
    })
    close(1011, 'server_error')
    expect(mainState).toMatchObject({ activeSession: null, retryablePolish: null })
    expect(mainState.hudNotice).toMatchObject({ kind: 'error', category: 'upstream' })
    await vi.waitFor(() => expect(history()).toMatchObject([{ state: 'error', rawText: 'so we meet' }]))
    // The session isn't cancelled, since the runtime program would then delete the recording.
    expect(dictation.asked('/sessions/session-1/cancel')).toBe(0)
    expect(dictation.isSilent).toBe(false)
  })

  test('copies the text to the clipboard when it cannot be saved in the history', async () => {
    const full = Object.assign(new Error('database or disk is full'), { code: 'SQLITE_FULL' })
    vi.mocked(dictation.collaborators.history.append).mockRejectedValue(full)
    close(1011, 'server_error')
    await vi.waitFor(async () => expect(await dictation.desktop.clipboard.readText()).toBe('so we'))
    await vi.waitFor(() => expect(mainState.hudNotice).toMatchObject({ category: 'save' }))
  })

  test('is ignored when the user has already stopped the dictation', () => {
    mainState.dictation!.phase = 'stopping'
    close(1011)
    expect(mainState.activeSession?.state).toBe('recording')
  })
})

test('a dictation into a muted microphone says so and goes on', () => {
  const end = { sessionId: 'session-1', engine: 'online-asr', reason: 'mic_muted', finalText: '' }
  dictation.runtime.emit('session-streaming-ended', end)
  expect(mainState).toMatchObject({
    activeSession: { state: 'recording' },
    hudNotice: { kind: 'info', message: 'The microphone is muted.' },
  })
})

test.each([
  [true, 'transient'],
  [false, 'terminal'],
])('a crash of the runtime program (restarts: %s) keeps what was said', async (willRestart, severity) => {
  await dictation.feature.runtimeLost?.({ willRestart })
  expect(mainState).toMatchObject({ activeSession: null, hudNotice: { severity } })
  await vi.waitFor(() => expect(history()).toMatchObject([{ rawText: 'so we', hasAudio: true }]))
  await vi.waitFor(() => expect(dictation.isSilent).toBe(false))
})

test.each([
  ['so we', 'updateAudioFlag', ['session-1', false]],
  ['', 'remove', ['session-1']],
] as const)('a recording lost in the crash is no longer offered: %s', async (words, change, args) => {
  dictation.hear(words)
  await dictation.feature.runtimeLost?.({ willRestart: true })
  await vi.waitFor(() => expect(history()).toHaveLength(1))
  isRecorded = false
  dictation.runtime.emit('ready', dictation.runtime.getStatus())
  await vi.waitFor(() => expect(dictation.collaborators.history[change]).toHaveBeenCalledWith(...args))
})

test('a dictation that the user is cancelling is not saved when the runtime program crashes', async () => {
  const { answer, give } = heldAnswer<object>()
  dictation.program.answers['/sessions/session-1/cancel'] = answer
  const cancelling = cancelSession()
  await vi.waitFor(() => expect(dictation.asked('/sessions/session-1/cancel')).toBe(1))
  await dictation.feature.runtimeLost?.({ willRestart: true })
  give({})
  await cancelling
  expect(mainState.activeSession).toBeNull()
  expect(history()).toEqual([])
})

test('a dictation that a sign-out ends stays in the history, with its recording', async () => {
  await cancelSession({ keepsWords: true })
  expect(mainState).toMatchObject({ activeSession: null, dictation: { phase: 'over' } })
  expect(history()).toMatchObject([{ state: 'error', rawText: 'so we', hasAudio: true }])
  expect(dictation.asked('/sessions/session-1/cancel')).toBe(0)
})

test('a crash after the stop keeps the recognised text, which pages no longer show', async () => {
  dictation.program.answers['/sessions/session-1/stop'] = new Promise(() => {})
  void stopSession('click')
  await vi.waitFor(() => expect(dictation.asked('/sessions/session-1/stop')).toBe(1))
  expect(mainState.activePartialText).toBeNull()
  await dictation.feature.runtimeLost?.({ willRestart: true })
  await vi.waitFor(() => expect(history()).toMatchObject([{ state: 'error', rawText: 'so we' }]))
})

test('quitting during a dictation saves its text and recording, once the recording is complete', async () => {
  await dictation.feature.flush?.()
  expect(history()).toEqual([])
  await dictation.feature.stop?.()
  await dictation.feature.flush?.()
  expect(history()).toMatchObject([{ state: 'error', rawText: 'so we', hasAudio: true }])
})

test('if the recording is incomplete when the application quits, the next start saves the dictation', async () => {
  isRecorded = false
  await dictation.feature.stop?.()
  await dictation.feature.flush?.()
  expect(history()).toEqual([])

  const next = new FakeDictation(dictation.folder)
  next.start()
  await next.feature.beforeWindows?.(next.settings)
  const entry = expect.objectContaining({ rawText: 'so we', hasAudio: true })
  expect(next.collaborators.history.append).toHaveBeenCalledWith(entry)
})
