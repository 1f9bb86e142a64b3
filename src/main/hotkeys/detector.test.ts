import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { ClickHoldDetector } from './detector'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

test.each([
  ['a click', 100, 299, 'click', ['click']],
  ['a hold released before its hint', 100, 300, 'hold', ['hold']],
  ['a hold after its hint', 300, 900, 'hold', ['hold']],
  ['a click that the main process noticed late', 400, 120, 'click', ['hold', 'click']],
  ['a broken measure', 100, -1, 'invalid-duration', []],
  ['no measure', 100, Number.NaN, 'invalid-duration', []],
])('%s: released after %i ms, reported as %d ms', (_, waited, reported, result, calls) => {
  const seen: string[] = []
  const detector = new ClickHoldDetector(
    () => seen.push('click'),
    () => seen.push('hold'),
  )
  expect(detector.release(10)).toBe('not-pressed')
  expect([detector.press(), detector.press()]).toEqual([true, false])
  vi.advanceTimersByTime(waited)
  expect(detector.release(reported)).toBe(result)
  vi.advanceTimersByTime(1000)
  expect(seen).toEqual(calls)
})
