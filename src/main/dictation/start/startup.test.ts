import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { startSession } from '../../base/host'
import { mainState } from '../../base/state'
import { FakeDictation } from '../testing/fake-dictation'

let dictation: FakeDictation
beforeEach(() => {
  vi.useFakeTimers()
  for (const method of ['info', 'warn', 'error'] as const) vi.spyOn(console, method).mockReturnValue()
  dictation = new FakeDictation()
})
afterEach(async () => {
  vi.useRealTimers()
  await dictation.remove()
  vi.restoreAllMocks()
})

const startups = () => dictation.told.filter(({ event }) => event === 'session_startup')

test('a dictation fails when the back end is not ready after ten seconds', async () => {
  dictation.start()
  await startSession()
  await vi.advanceTimersByTimeAsync(9_000)
  expect(mainState.activeSession).toMatchObject({ state: 'starting' })
  await vi.advanceTimersByTimeAsync(1_000)
  expect(mainState.activeSession).toBeNull()
  expect(mainState.hudNotice).toMatchObject({ kind: 'error', category: 'connection' })
  expect(startups()).toEqual([expect.objectContaining({ failed: true, failure_stage: 'ws_connect' })])
})

test('a start is reported to telemetry even if the user says nothing', async () => {
  dictation.settings.recordingSoundEnabled = false
  dictation.start()
  await startSession()
  dictation.becomeReady()
  expect(startups()).toEqual([])
  await vi.advanceTimersByTimeAsync(1_500)
  const [record] = startups()
  expect(record).toMatchObject({ failed: false, first_partial_at: undefined })
  expect(record!.first_frame_sent_at).toBe(record!.asr_ready_at)
})

test.each([
  [60, 1],
  [100_000_000, 0],
])(
  'with a limit of %i s, a dictation is stopped within a minute: %i times',
  async (max_session_seconds, stops) => {
    const session = await dictation.collaborators.createAsrSession()
    dictation.start({ createAsrSession: async () => ({ ...session, limits: { max_session_seconds } }) })
    await startSession()
    dictation.becomeReady()
    await vi.advanceTimersByTimeAsync(58_000)
    expect(dictation.asked('/sessions/session-1/stop')).toBe(0)
    await vi.advanceTimersByTimeAsync(2_000)
    expect(dictation.asked('/sessions/session-1/stop')).toBe(stops)
  },
)

test('a dictation starts even if the start sound does not play and the speakers cannot be muted', async () => {
  mainState.mainWindow = dictation.desktop.windows.create({ width: 1, height: 1, page: {} })
  dictation.program.answers['/system-audio/mute'] = () => new Promise(() => {})
  dictation.start()
  expect(await startSession()).toMatchObject({ sessionId: 'session-1' })
  expect(mainState.mainWindow.page).toHaveProperty('sent.0.args.0.kind', 'start')
  dictation.becomeReady()
  await vi.advanceTimersByTimeAsync(350 + 2_000)
  expect(mainState).toMatchObject({ activeSession: { state: 'recording' }, dictation: { mute: null } })
})
