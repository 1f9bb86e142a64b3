import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { AudioLevels } from '#shared/dictation/records'
import { pollLevels } from './level-polling'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

const page = () =>
  Object.assign(new EventTarget(), { hidden: false }) as unknown as Document & { hidden: boolean }

test('levels are requested one at a time, every 67 ms, while the page is visible', async () => {
  const answers: ((levels: AudioLevels) => void)[] = []
  const read = vi.fn(() => new Promise<AudioLevels>(resolve => answers.push(resolve)))
  const onLevel = vi.fn()
  const view = page()
  const stop = pollLevels(read, onLevel, view)

  await vi.advanceTimersByTimeAsync(500)
  expect(read).toHaveBeenCalledTimes(1)
  answers[0]!({ levels: [0.1, 0.4] })
  await vi.advanceTimersByTimeAsync(0)
  expect(read).toHaveBeenCalledTimes(2)
  answers[1]!({ levels: [], peak: 3 })
  await vi.advanceTimersByTimeAsync(66)
  expect(read).toHaveBeenCalledTimes(2)

  view.hidden = true
  await vi.advanceTimersByTimeAsync(1000)
  expect(read).toHaveBeenCalledTimes(2)
  view.hidden = false
  view.dispatchEvent(new Event('visibilitychange'))
  expect(read).toHaveBeenCalledTimes(3)

  answers[2]!({ levels: [0.9], timedOut: true })
  await vi.advanceTimersByTimeAsync(67)
  stop()
  answers[3]!({ levels: [0.9] })
  await vi.advanceTimersByTimeAsync(1000)
  expect(read).toHaveBeenCalledTimes(4)
  expect(onLevel.mock.calls).toEqual([[0.4], [1]])
})

test('a failed request is followed by the next one', async () => {
  const warn = vi.spyOn(console, 'warn').mockReturnValue()
  const read = vi.fn(async () => Promise.reject(new Error('gone')))
  const stop = pollLevels(read, () => {}, page())
  await vi.advanceTimersByTimeAsync(67)
  stop()
  expect([read.mock.calls.length, warn.mock.calls.length]).toEqual([2, 2])
  warn.mockRestore()
})
