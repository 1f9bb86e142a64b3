import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import { DEFAULT_SETTINGS } from '#shared/settings/schema'
import { type Host, initHost } from '../../base/host'
import { mainState } from '../../base/state'
import { type FakeDesktop, installFakeDesktop } from '../../base/testing/fake-desktop'
import { sampleSession } from '../../base/testing/sample-snapshot'
import { RuntimeClient } from '../../runtime/client'
import { FakeProgram } from '../../runtime/testing/fake-program'
import { Telemetry, type TelemetryRecord } from '../../telemetry/telemetry'
import { AsrSessionError } from '../backend/errors'
import type { RealtimeAsrSession } from '../backend/realtime-session'
import { createWarmSessions } from '.'

const settings = { ...DEFAULT_SETTINGS, installId: 'laptop' }
const scope = {
  userId: 'ada@example.com',
  deviceId: 'laptop',
  audioDeviceId: 'default',
  language: settings.speechLanguage,
  asrModel: 'default',
}

let desktop: FakeDesktop
let program: FakeProgram
let told: TelemetryRecord[]
let user: { accessToken: string | null; email: string | null }
let offer: Partial<RealtimeAsrSession>
let warmUps: number
const createAsrSession = vi.fn(
  async (): Promise<RealtimeAsrSession> => ({
    session_token: `token-${createAsrSession.mock.calls.length}`,
    ws_url: 'ws://back-end/speech',
    expires_in: 300,
    audio: { codec: 'pcm_s16le', sample_rate: 16_000, channels: 1, frame_ms: 200 },
    protocol: { ready_event: true },
    ...offer,
  }),
)
let sessions: ReturnType<typeof createWarmSessions>

const asked = (path: string) => program.asked.filter(command => command.path === path)
const dropped = () => asked('/warm/drop').map(({ body }) => (body as { warmHandleId: number }).warmHandleId)
const pass = (ms = 0) => vi.advanceTimersByTimeAsync(ms)

beforeEach(async () => {
  vi.useFakeTimers()
  vi.clearAllMocks()
  for (const level of ['info', 'warn'] as const) vi.spyOn(console, level).mockImplementation(() => {})
  vi.spyOn(Math, 'random').mockReturnValue(0.5)
  desktop = installFakeDesktop()
  initHost({ broadcastSessionSnapshot() {} } as unknown as Host)
  user = { accessToken: 'access', email: scope.userId }
  offer = {}
  warmUps = 0
  program = new FakeProgram({
    '/warm/up': () => {
      warmUps += 1
      const now = Date.now()
      return {
        warmHandleId: warmUps,
        wsAcceptedAt: now,
        startFrameSentAt: now,
        serverReadyAt: now,
        serverReady: true,
      }
    },
  })
  const runtime = new RuntimeClient(() => program)
  await runtime.start()
  const store = { read: async () => settings, update: async () => settings }
  const telemetry = new Telemetry(store, desktop.app)
  told = []
  telemetry.send = record => void told.push(record)
  const signIn = { read: async () => user as never }
  sessions = createWarmSessions(
    { runtime, settings: store, telemetry, signIn, createAsrSession },
    desktop.power,
  )
  sessions.feature.start!()
})
afterEach(async () => {
  await sessions.feature.stop!()
  expect(vi.getTimerCount()).toBe(0)
  vi.useRealTimers()
  vi.restoreAllMocks()
})

const start = async () => {
  await sessions.feature.runtimeReady!()
  await pass()
}

describe('a speech session prepared for a single dictation', () => {
  test('is renewed until a dictation takes it', async () => {
    await start()
    expect(mainState).toMatchObject({ warmState: 'ready', warmPhase: 'server-ready' })
    await pass(3_999)
    expect(warmUps).toBe(1)
    await pass(1)
    expect([warmUps, dropped()]).toEqual([2, [1]])

    expect(sessions.warm.claimPrewarmedSession(scope)).toMatchObject({
      warmHandleId: 2,
      sessionToken: 'token-2',
    })
    expect(told.at(-1)).toMatchObject({ event: 'warm_session_consume', hit: true, warm_ready_age_ms: 0 })
    expect(sessions.warm.claimPrewarmedSession(scope)).toBeNull()
    expect(told.at(-1)).toMatchObject({ hit: false, miss_reason: 'empty' })
    await pass(60_000)
    expect(warmUps).toBe(2)
  })

  test.each<[string, object, Partial<typeof scope>, number]>([
    ['scope_mismatch', {}, { audioDeviceId: 'headset' }, 0],
    ['scope_mismatch', {}, { userId: 'bob@example.com' }, 0],
    ['ready_too_old', {}, {}, 6_000],
    ['ttl_too_close', { protocol: { ready_event: false } }, {}, 15_000],
  ])('is not used because of %s, and its stream is closed', async (reason, offered, other, age) => {
    offer = offered
    await start()
    vi.setSystemTime(Date.now() + age)
    expect(sessions.warm.claimPrewarmedSession({ ...scope, ...other })).toBeNull()
    expect(told.at(-1)).toMatchObject({ hit: false, miss_reason: reason })
    expect(mainState).toMatchObject({ warmState: 'empty', warmPhase: 'expired' })
    expect(dropped()).toEqual([1])
  })

  test('that is still being opened when a dictation starts is used for that dictation', async () => {
    let open = () => {}
    const answer = program.answers['/warm/up'] as () => object
    program.answers['/warm/up'] = () => new Promise(resolve => (open = () => resolve(answer())))
    await start()
    mainState.pendingHudSession = sampleSession({ state: 'starting' })
    const claim = sessions.warm.awaitWarmPreconnect().then(() => sessions.warm.claimPrewarmedSession(scope))
    open()
    expect(await claim).toMatchObject({ warmHandleId: 1 })
    expect(dropped()).toEqual([])
  })

  test('gets its stream when the previous dictation is over', async () => {
    mainState.activeSession = sampleSession({ state: 'inserting' })
    await start()
    sessions.warm.rewarmAfterSocketClose('session-1', { code: 1000, reason: '' })
    await pass()
    expect([mainState.prewarmedAsrSession?.warmHandleId, warmUps]).toEqual([null, 0])
    mainState.activeSession = null
    sessions.warm.dictationEnded()
    await pass()
    expect(mainState.prewarmedAsrSession?.warmHandleId).toBe(1)
  })

  test('is replaced two seconds after a dictation took it, or when the stream of that dictation closes', async () => {
    await start()
    sessions.warm.claimPrewarmedSession(scope)
    sessions.warm.armWarmRebuildDeadline('session-1')
    await pass(1_999)
    expect(warmUps).toBe(1)
    await pass(1)
    expect(warmUps).toBe(2)

    sessions.warm.claimPrewarmedSession(scope)
    sessions.warm.armWarmRebuildDeadline('session-2')
    const unverified = { code: 4403, reason: 'email_not_verified: ada' }
    sessions.warm.rewarmAfterSocketClose('session-2', unverified)
    await pass(2_000)
    expect(warmUps).toBe(2)
    sessions.warm.rewarmAfterSocketClose('session-2', { ...unverified, code: 1000 })
    await pass()
    expect(warmUps).toBe(3)
  })

  test('is requested again after growing delays if the back end cannot be reached', async () => {
    createAsrSession.mockRejectedValueOnce(new Error('fetch failed: refused'))
    createAsrSession.mockRejectedValueOnce(new Error('fetch failed: refused'))
    await start()
    expect(mainState).toMatchObject({
      warmState: 'empty',
      warmPhase: 'failed',
      lastWarmError: 'fetch failed: refused',
    })
    expect(told.at(-1)).toMatchObject({ success: false, error_code: 'fetch', attempt_number: 1 })
    await pass(1_000)
    await pass(1_999)
    expect(createAsrSession).toHaveBeenCalledTimes(2)
    await pass(1)
    expect(mainState).toMatchObject({ warmState: 'ready', lastWarmError: null, warmRetryAttempt: 0 })
  })

  test('is not requested again for a user who has not confirmed their e-mail address', async () => {
    const refusal = { code: 'email_not_verified', message: '', httpStatus: 403 }
    createAsrSession.mockRejectedValueOnce(new AsrSessionError(refusal))
    await start()
    await pass(60_000)
    expect(createAsrSession).toHaveBeenCalledOnce()
  })

  test('has no stream while the back end is busy, and gets one at the next attempt', async () => {
    const answer = program.answers['/warm/up']
    program.answers['/warm/up'] = () => Promise.reject(new Error('{"code":"warm_slot_busy"}'))
    await start()
    expect(mainState.prewarmedAsrSession).toMatchObject({ warmHandleId: null, phase: 'failed' })
    program.answers['/warm/up'] = answer
    await pass(750)
    expect(mainState.prewarmedAsrSession).toMatchObject({ warmHandleId: 1, phase: 'server-ready' })
  })
})

describe('a prepared session belongs to one user', () => {
  test('and is dropped at the sign-out, even if it is still being prepared', async () => {
    let open = () => {}
    const answer = program.answers['/warm/up'] as () => object
    program.answers['/warm/up'] = () => new Promise(resolve => (open = () => resolve(answer())))
    await start()
    await sessions.feature.signedOut!({ byUser: true })
    open()
    await pass()
    expect([mainState.prewarmedAsrSession, dropped()]).toEqual([null, [1]])
    expect(told.at(-1)).toMatchObject({ event: 'warm_session_rebuild', success: false })
    await pass(60_000)
    expect(createAsrSession).toHaveBeenCalledOnce()

    user.email = 'bob@example.com'
    program.answers['/warm/up'] = answer
    await sessions.feature.signedIn!()
    await pass()
    expect(mainState.prewarmedAsrSession?.scope.userId).toBe('bob@example.com')
  })

  test('and is not requested while no user is signed in', async () => {
    user.accessToken = null
    await start()
    await pass(60_000)
    expect(createAsrSession).not.toHaveBeenCalled()
    expect(mainState).toMatchObject({ warmState: 'empty', warmPhase: null, lastWarmError: null })
  })
})

describe('the persistent channel', () => {
  const channel = { channel: true, channel_url: 'ws://back-end/channel', ready_event: true }
  beforeEach(() => {
    offer = { protocol: channel, expires_in: 120 }
  })
  const isUp = () => sessions.warm.channelSession(scope.userId) !== null

  test('serves all dictations of its user, and its credential is renewed in time', async () => {
    await start()
    expect(asked('/channel/open')[0]?.body).toEqual({
      sessionToken: 'token-1',
      wsUrl: channel.channel_url,
      pingIntervalSec: 25,
      reconnectJitterMs: 10_000,
    })
    expect([isUp(), warmUps, sessions.warm.channelSession('bob@example.com')]).toEqual([true, 0, null])
    sessions.warm.rewarmAfterSocketClose('session-1', { code: 1000, reason: '' })
    await pass(89_999)
    expect(createAsrSession).toHaveBeenCalledOnce()
    offer.expires_in = 20
    await pass(1)
    expect(asked('/channel/token').at(-1)?.body).toEqual({ sessionToken: 'token-2' })
    await pass(10_000)
    expect(asked('/channel/token')).toHaveLength(2)

    await sessions.feature.signedOut!({ byUser: false })
    expect([isUp(), asked('/channel/close').length]).toEqual([false, 1])
  })

  test('is replaced by single sessions while its connection is down for long', async () => {
    await start()
    sessions.warm.channelUnavailable()
    await pass(4_000)
    sessions.warm.channelUnavailable()
    expect([isUp(), warmUps]).toEqual([true, 0])
    await pass(3_500)
    expect([isUp(), warmUps]).toEqual([false, 1])
    sessions.warm.channelReady()
    expect([isUp(), dropped()]).toEqual([true, [1]])
  })

  test('replaces a refused token once, and stays closed when the back end refuses the user', async () => {
    await start()
    sessions.warm.channelRejected({ code: 4401 })
    await pass()
    expect([asked('/channel/open').length, isUp()]).toEqual([2, true])
    sessions.warm.channelRejected({ code: 4401 })
    await pass(60_000)
    expect(createAsrSession).toHaveBeenCalledTimes(2)
    sessions.warm.channelRejected({ code: 4403 })
    await pass(60_000)
    expect([asked('/channel/open').length, isUp()]).toEqual([2, false])
  })

  test('closes when the screen is locked, and opens again soon after the unlock', async () => {
    await start()
    desktop.powerEvents.emit('lock-screen')
    await pass()
    expect([asked('/channel/close').length, isUp()]).toEqual([1, false])
    desktop.powerEvents.emit('unlock-screen')
    await pass(999)
    expect(isUp()).toBe(false)
    await pass(1)
    expect(isUp()).toBe(true)
  })

  test('is closed when the back end no longer offers it', async () => {
    await start()
    offer = {}
    await pass(90_000)
    expect([isUp(), asked('/channel/close').length]).toEqual([false, 1])
    sessions.warm.dictationEnded()
    await pass()
    expect(mainState.prewarmedAsrSession?.warmHandleId).toBe(1)
  })
})
