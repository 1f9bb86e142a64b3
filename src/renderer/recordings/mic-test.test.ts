/*
 * Tests `MicTest` against a mocked API, with fake timers in place of the poll and the clock.
 * Results set with the `Once` mocks are used up first, then the defaults of `openMicrophone`
 * apply. Advancing the time by 0 ms lets pending promises settle without a tick of the clock.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { MicTest } from './mic-test'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

function openMicrophone() {
  const api = {
    startMicTest: vi.fn(async (_deviceId?: string) => ({ sessionId: 'first' })),
    getMicTestLevels: vi.fn(async () => [] as number[]),
    stopMicTest: vi.fn(async () => {}),
  }
  return { ...api, test: new MicTest(api) }
}

// The polls bring 17 levels, then two, then an error, and from then on empty lists, which leave
// the meter as it is.
test('the meter shows the latest levels, keeps them when a poll fails, and ends after 30 s with the peak', async () => {
  const { test: microphone, getMicTestLevels, startMicTest, stopMicTest } = openMicrophone()
  getMicTestLevels.mockResolvedValueOnce([...new Array(15).fill(0.2), 0.734, 0.9])
  getMicTestLevels.mockResolvedValueOnce([0.1, 0.3])
  getMicTestLevels.mockRejectedValueOnce(new Error('busy'))
  void microphone.start('headset')
  // The first call is still starting, so this one must not open the microphone again.
  void microphone.start('headset')
  await vi.advanceTimersByTimeAsync(0)
  expect(startMicTest.mock.calls).toEqual([['headset']])
  // Only the first 16 levels become bars, so the 0.9 in 17th place is left out and 0.734 is the
  // highest.
  expect(microphone.read()).toMatchObject({ bars: { length: 16 }, level: 0.734, secondsLeft: 30 })
  await vi.advanceTimersByTimeAsync(1000)
  expect(microphone.read()).toMatchObject({ bars: [0.1, 0.3], level: 0.3, peakLevel: 0.734, secondsLeft: 29 })

  await vi.advanceTimersByTimeAsync(29_000)
  expect(microphone.read()).toEqual({ phase: 'idle', lastPeak: 0.734 })
  expect(stopMicTest.mock.calls).toEqual([['first']])
  // Stopping clears both timers, and a poll that is still waiting for its answer finds the test
  // ended and sets no new one.
  expect(vi.getTimerCount()).toBe(0)
})

test('a test that is stopped while it starts closes its microphone, and leaves the next test alone', async () => {
  const { test: microphone, startMicTest, stopMicTest } = openMicrophone()
  let open = (_session: { sessionId: string }) => {}
  // The first start stays pending until the test calls `open`, which the promise sets at once when
  // it is created.
  startMicTest.mockReturnValueOnce(
    new Promise(resolve => {
      open = resolve
    }),
  )
  startMicTest.mockResolvedValueOnce({ sessionId: 'second' })
  void microphone.start('')
  // No session id is known yet, so this stop can't close the microphone. `start` does it when the
  // late answer arrives.
  microphone.stop()
  void microphone.start('headset')
  await vi.advanceTimersByTimeAsync(0)
  open({ sessionId: 'first' })
  await vi.advanceTimersByTimeAsync(0)
  expect(stopMicTest.mock.calls).toEqual([['first']])
  expect(microphone.read()).toMatchObject({ phase: 'running', sessionId: 'second' })
  microphone.stop()
})

// The first text contains no error code and leads to the general message; the second has a code
// with a message of its own.
test.each([
  ['refused', '无法访问麦克风，请检查系统权限。'],
  ['运行时请求失败 /sessions/start: {"code":"mic_not_found"}', '找不到麦克风，请检查输入设备'],
])(
  'a microphone that fails to open (%s) shows an error, and can be tried again',
  async (failure, message) => {
    const { test: microphone, startMicTest } = openMicrophone()
    startMicTest.mockRejectedValueOnce(new Error(failure))
    await microphone.start('')
    expect(microphone.read()).toEqual({ phase: 'error', message })
    // The rejection was for one call only. A start is accepted from the error state too.
    void microphone.start('')
    await vi.advanceTimersByTimeAsync(0)
    expect(microphone.read().phase).toBe('running')
    microphone.stop()
  },
)
