import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { PhoneCapture } from './phone-capture'

const tenthOfSecond = Buffer.alloc(3200)
const giveUp = vi.fn()

beforeEach(() => {
  vi.useFakeTimers()
  giveUp.mockClear()
})
afterEach(() => vi.useRealTimers())

test('a recording is given up when its device stops sending sound', () => {
  const capture = new PhoneCapture('c', giveUp)
  vi.advanceTimersByTime(7999)
  for (let seconds = 0; seconds < 20; seconds += 4) {
    capture.take(tenthOfSecond)
    vi.advanceTimersByTime(4000)
  }
  expect(giveUp).not.toHaveBeenCalled()
  vi.advanceTimersByTime(1000)
  expect(giveUp).toHaveBeenCalledOnce()
})

test('a recording is given up when its device never sends sound', () => {
  new PhoneCapture('c', giveUp)
  vi.advanceTimersByTime(8000)
  expect(giveUp).toHaveBeenCalledOnce()
})

test('a recording that no dictation takes is given up after half a minute of sound', () => {
  const capture = new PhoneCapture('c', giveUp)
  for (let tenths = 0; tenths < 300; tenths++) capture.take(tenthOfSecond)
  expect(giveUp).not.toHaveBeenCalled()
  capture.take(tenthOfSecond)
  expect(giveUp).toHaveBeenCalledOnce()
})
