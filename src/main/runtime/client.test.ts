import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import { installFakeDesktop } from '../base/testing/fake-desktop'
import { RuntimeClient } from './client'
import { STOP_PHASE_EVENTS, type StopPhaseHandlers, subscribeStopPhaseEvents } from './stop-phase'
import { FakeProgram } from './testing/fake-program'

const capture = { mode: 'both', audioDeviceId: 'default' } as const
const session = {
  ...capture,
  sessionId: 'late',
  startedAt: '',
  platform: 'unknown',
  targetApp: '',
  state: 'starting',
}

beforeEach(() => {
  installFakeDesktop()
  vi.spyOn(console, 'warn').mockImplementation(() => {})
})
afterEach(() => {
  vi.useRealTimers()
  vi.restoreAllMocks()
})

describe('a recording that does not start in time', () => {
  beforeEach(() => void vi.useFakeTimers())

  async function startInVain(runtime: RuntimeClient): Promise<void> {
    const failure = expect(runtime.startSession(capture)).rejects.toMatchObject({ name: 'TimeoutError' })
    await vi.advanceTimersByTimeAsync(10_000)
    await failure
  }

  test('is cancelled when it starts after all', async () => {
    let answer: (value: unknown) => void = () => {}
    const program = new FakeProgram({ '/sessions/start': () => new Promise(resolve => (answer = resolve)) })
    await startInVain(new RuntimeClient(() => program))
    answer(session)
    await vi.waitFor(() => expect(program.asked.at(-1)?.path).toBe('/sessions/late/cancel'))
  })

  test('leads to a restart of the program if it still hangs 30 seconds later', async () => {
    const program = new FakeProgram({ '/sessions/start': () => new Promise(() => {}) })
    const runtime = new RuntimeClient(() => program)
    await startInVain(runtime)
    program.answers['/sessions/start'] = session
    await runtime.startSession(capture)
    expect(program.starts).toBe(1)
    await vi.advanceTimersByTimeAsync(30_000)
    await runtime.startSession(capture)
    expect(program.starts).toBe(2)
  })
})

test('a session id can’t turn a command into another one', async () => {
  const program = new FakeProgram()
  await new RuntimeClient(() => program).cancelSession('a/../../hotkeys/clear?')
  expect(program.asked[0]?.path).toBe('/sessions/a%2F..%2F..%2Fhotkeys%2Fclear%3F/cancel')
})

test('a refused request fails with the path and the answer of the program', async () => {
  const program = new FakeProgram()
  const runtime = new RuntimeClient(() => program)
  program.send = async () => ({ status: 409, body: ' {"code":"mic_busy"}\n' })
  await expect(runtime.startSession(capture)).rejects.toThrow(
    '运行时请求失败 /sessions/start: {"code":"mic_busy"}',
  )
  program.send = async () => ({ status: 500, body: '' })
  await expect(runtime.getActiveTarget()).rejects.toThrow('运行时请求失败 /targets/active (HTTP 500)')
  const refusal = { ok: false, error: 'blacklisted', message: 'no' }
  program.send = async () => ({ status: 400, body: JSON.stringify(refusal) })
  expect(await runtime.registerHotkey('dictation', 'F9')).toEqual(refusal)
})

test('when the program can’t be started, the last known devices stay', async () => {
  const devices = [{ id: 'usb', name: 'Headset', isDefault: true }]
  const program = new FakeProgram({ '/devices': devices, '/targets/active': null })
  const runtime = new RuntimeClient(() => program)
  expect((await runtime.snapshot()).devices).toEqual(devices)
  program.start = async () => {
    throw new Error('gone')
  }
  expect(await runtime.snapshot()).toMatchObject({
    devices,
    target: null,
    permissions: { microphone: 'unknown', notes: ['运行时不可用'] },
  })
})

test('the listeners to the stop events of a dictation are removed together, and only once', () => {
  const runtime = new RuntimeClient(() => new FakeProgram())
  const heard: string[] = []
  const handlers = Object.fromEntries(STOP_PHASE_EVENTS.map(name => [name, () => void heard.push(name)]))
  const other = runtime.on('asr-done', () => {})
  const stop = subscribeStopPhaseEvents(runtime, handlers as unknown as StopPhaseHandlers)
  runtime.emit('asr-done', { sessionId: 'one' })
  stop()
  stop()
  runtime.emit('asr-done', { sessionId: 'one' })
  expect(heard).toEqual(['asr-done'])
  expect(STOP_PHASE_EVENTS.map(name => runtime.listenerCount(name))).toEqual([1, 0, 0, 0, 0, 0])
  other()
})
