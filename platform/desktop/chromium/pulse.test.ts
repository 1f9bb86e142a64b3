import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { Pulse } from './pulse'

beforeEach(() => {
  vi.useFakeTimers()
})
afterEach(() => {
  vi.useRealTimers()
})

test('a page that waits for a slow site does not count as one that hangs', async () => {
  let answer = () => {}
  const onSilent = vi.fn()
  const ask = () => new Promise<void>(resolve => (answer = resolve))
  const pulse = new Pulse({ ask, onSilent, onAnswer() {} })
  pulse.start()
  await vi.advanceTimersByTimeAsync(10_000)
  pulse.awaitDocument()
  await vi.advanceTimersByTimeAsync(40_000)
  expect(onSilent).not.toHaveBeenCalled()

  answer()
  await vi.advanceTimersByTimeAsync(19_000)
  expect(onSilent).not.toHaveBeenCalled()
  await vi.advanceTimersByTimeAsync(1000)
  expect(onSilent).toHaveBeenCalledOnce()
})
