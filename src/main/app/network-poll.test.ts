import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { watchNetwork } from './network-poll'

beforeEach(() => vi.useFakeTimers())
afterEach(() => vi.useRealTimers())

test('the return of the network is reported once, within two seconds', () => {
  let isOnline = true
  const onReturn = vi.fn()
  const stop = watchNetwork({ isOnline: () => isOnline }, onReturn)
  isOnline = false
  vi.advanceTimersByTime(20_000)
  isOnline = true
  vi.advanceTimersByTime(2_000)
  expect(onReturn).toHaveBeenCalledOnce()
  vi.advanceTimersByTime(60_000)
  expect(onReturn).toHaveBeenCalledOnce()
  stop()
  expect(vi.getTimerCount()).toBe(0)
})
