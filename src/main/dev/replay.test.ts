/*
 * Runs whole replays against a fake runtime program and fake services, from the request down to
 * the metrics. The fake program emits its events through the real runtime client before it
 * replies, so the observer's filtering and cleanup are exercised too. The fake warm-session
 * manager writes to the shared `mainState`, which the tests read to see whether it was stopped and
 * started again.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { ReplayAsrReply } from '#shared/dev/records'
import { DEFAULT_SETTINGS } from '#shared/settings/schema'
import { mainState } from '../base/state'
import { installFakeDesktop } from '../base/testing/fake-desktop'
import { AsrSessionError } from '../dictation/backend/errors'
import { SPEECH_SESSION } from '../dictation/testing/fake-dictation'
import { RuntimeClient } from '../runtime/client'
import { FakeProgram } from '../runtime/testing/fake-program'
import { type ReplayServices, replayDebugAsr } from './replay'

const REPLY = {
  ...{ elapsedMs: 10, finalText: 'We meet.', chars: 8, closeCode: 1000, closeReason: '', error: null },
  ...{ stopSent: true, asrDoneSeen: true, polishTerminalSeen: true, warmAdopted: true },
  ...{ inputSamples: 16, inputDurationMs: 1, sourceSampleRate: 16_000, sourceChannels: 1 },
  ...{ replayRequestReceivedAt: 1, replayAudioLoadedAt: 2, wsConnectStartedAt: 3 },
}

/**
 * The handler uses `runtime`, which is declared further down. That works because it runs only when
 * a replay is requested.
 */
const program: FakeProgram = new FakeProgram({
  '/debug/replay-asr'(body: object | undefined) {
    const { sessionId } = body as { sessionId: string }
    runtime.emit('asr-ready', { sessionId, wsConnectedAt: 1, startFrameSentAt: 2, readyAt: Date.now() })
    runtime.emit('asr-visible', { sessionId, visibleText: 'We', partialText: 'We', committedText: '' })
    // Belongs to another session and must be ignored, which is why the first test expects one
    // visible event.
    runtime.emit('asr-visible', { sessionId: 'live', visibleText: 'x', partialText: '', committedText: '' })
    runtime.emit('ws-close', { sessionId, code: 1000, reason: '', category: undefined, details: undefined })
    return REPLY
  },
})
const runtime = new RuntimeClient(() => program)

let told: unknown[]
let services: ReplayServices
const createAsrSession = vi.fn(async () => SPEECH_SESSION)
/**
 * Keeps what is sent to the page, without the channel name, for comparison with the returned runs.
 */
const page = { isDestroyed: () => false, send: (_channel: string, run: unknown) => told.push(run) } as never
const replay = (request: object): Promise<ReplayAsrReply> =>
  replayDebugAsr(services, page, { sessionId: 'session-1', ...request })

beforeEach(() => {
  installFakeDesktop()
  told = []
  mainState.warmSessionManagerRunning = true
  // This test file serves as the existing recording, since only its presence is checked here. The
  // note path points to nothing, which produces the "not found" case.
  services = {
    isPackaged: false,
    runtime,
    createAsrSession,
    signIn: { read: async () => ({ accessToken: 'token', email: 'ada@example.com' }) as never },
    settings: { read: async () => DEFAULT_SETTINGS },
    recordings: { getRecordingPath: () => import.meta.filename, getNoteRecordingPath: () => '/nowhere' },
    warm: {
      // Reports 'ready' at once, so a replay with `useWarm` doesn't have to poll for it.
      startWarmSessionManager: () =>
        Object.assign(mainState, { warmSessionManagerRunning: true, warmState: 'ready' }),
      stopWarmSessionManager: () => Object.assign(mainState, { warmSessionManagerRunning: false }),
      resolveWarmAudioDevice: async () => 'default',
      claimPrewarmedSession: () => ({ warmHandleId: 7, wsAcceptedAt: 1 }) as never,
    },
  }
})
// Forgets the recorded calls, on which the `not.toHaveBeenCalled` check below depends.
afterEach(() => void vi.clearAllMocks())

test('when one of three runs fails, it is reported, the others go on, and warm sessions are kept as before', async () => {
  createAsrSession
    .mockImplementationOnce(async () => SPEECH_SESSION)
    .mockImplementationOnce(async () => {
      // Checked in the middle of a run. If it failed, its error would become the error of run 1,
      // and the comparison with 'busy: One at a time' would fail.
      expect(mainState.warmSessionManagerRunning).toBe(false)
      throw new AsrSessionError({ code: 'busy', message: 'One at a time', httpStatus: 429 })
    })
  const { ok, runs } = await replay({ times: 3 })
  expect(ok).toBe(false)
  expect(runs).toMatchObject([
    { index: 0, ok: true, result: { backendSessionId: 'backend-1', metrics: { asrVisibleEventCount: 1 } } },
    { index: 1, ok: false, error: 'busy: One at a time', result: null },
    { index: 2, ok: true },
  ])
  // Progress messages carry the same records as the final reply, in the same order, including the
  // failed run.
  expect(told).toEqual(runs)
  // The two completed runs have removed their listeners. The failed one stopped before it had an
  // observer.
  expect(runtime.listenerCount('asr-visible')).toBe(0)
  expect(mainState.warmSessionManagerRunning).toBe(true)
})

test('a speech stream that was opened in advance is used, or closed if its run fails', async () => {
  // Fails after the stream was claimed, so run 0 has to drop handle 7. Run 1 succeeds and must not
  // drop it, hence the single request below.
  createAsrSession.mockRejectedValueOnce(new Error('no network'))
  const { runs } = await replay({ times: 2, useWarm: true })
  expect(program.asked.filter(({ path }) => path === '/warm/drop')).toMatchObject([
    { body: { warmHandleId: 7 } },
  ])
  expect(runs[1]!.result?.metrics?.startup?.trace).toMatchObject({ warmHit: true, warmHandleId: 7 })
})

test.each([
  ['recording not found for session-1', { kind: 'note' }, () => {}],
  ['invalid replay request', { times: 21 }, () => {}],
  ['disabled in packaged builds', {}, () => Object.assign(services, { isPackaged: true })],
])('a refused replay ("%s") changes nothing', async (message, request, prepare) => {
  prepare()
  await expect(replay(request)).rejects.toThrow(message)
  expect(createAsrSession).not.toHaveBeenCalled()
  // The missing recording is noticed after the warm sessions were paused, so here the flag shows
  // that they were started again. The other two refusals come before the pause.
  expect(mainState.warmSessionManagerRunning).toBe(true)
})
