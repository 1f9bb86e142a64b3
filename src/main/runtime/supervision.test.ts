import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { EMPTY_RUNTIME_STATUS } from '#shared/snapshot/records'
import { installFakeDesktop } from '../base/testing/fake-desktop'
import { RuntimeClient } from './client'
import { superviseRuntime } from './supervision'
import { FakeProgram } from './testing/fake-program'

beforeEach(() => {
  installFakeDesktop()
  vi.useFakeTimers()
  for (const level of ['warn', 'error'] as const) vi.spyOn(console, level).mockImplementation(() => {})
})
afterEach(() => {
  vi.useRealTimers()
  vi.restoreAllMocks()
})

test('a program that keeps crashing is restarted after ever longer delays, and finally not at all', async () => {
  const program = new FakeProgram()
  const runtime = new RuntimeClient(() => program)
  const lost = vi.fn()
  const stop = superviseRuntime(runtime, lost)
  const crash = () => {
    program.isReady = false
    runtime.emit('unexpected-exit', { message: 'Runtime exited with code 1' })
  }

  for (const seconds of [1, 2, 4, 8, 16]) {
    crash()
    await vi.advanceTimersByTimeAsync(seconds * 1_000 - 1)
    expect(program.isReady).toBe(false)
    await vi.advanceTimersByTimeAsync(1)
    expect(program.isReady).toBe(true)
    runtime.emit('ready', EMPTY_RUNTIME_STATUS)
  }
  await vi.advanceTimersByTimeAsync(59_999)
  crash()
  await vi.runAllTimersAsync()
  expect(program.isReady).toBe(false)
  expect(lost.mock.calls.map(([end]) => end.willRestart)).toEqual([true, true, true, true, true, false])

  // The runtime program was started again by a request, and ran long enough to count as recovered.
  runtime.emit('ready', EMPTY_RUNTIME_STATUS)
  await vi.advanceTimersByTimeAsync(60_000)
  crash()
  stop()
  expect(lost).toHaveBeenLastCalledWith({ willRestart: true })
  await vi.runAllTimersAsync()
  expect(program.isReady).toBe(false)
})
