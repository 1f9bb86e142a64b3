import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { clampProgressPercent, ProgressReports } from './progress-reports'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

test.each([
  [-3, 0],
  [0.4, 1],
  [41.6, 42],
  [99.6, 100],
  [250, 100],
])('%d percent shows as %d', (percent, shown) => expect(clampProgressPercent(percent)).toBe(shown))

test('progress is reported five times a second, and the end at once', () => {
  const told: number[] = []
  const reports = new ProgressReports(percent => told.push(percent))
  for (const percent of [3, 4, 5]) reports.add(percent)
  expect(told).toEqual([3])
  vi.advanceTimersByTime(200)
  expect(told).toEqual([3, 5])
  for (const percent of [6, 100, 100]) reports.add(percent)
  expect(told).toEqual([3, 5, 100])

  reports.reset()
  for (const percent of [1, 2]) reports.add(percent)
  reports.reset()
  vi.advanceTimersByTime(200)
  expect(told).toEqual([3, 5, 100, 1])
})
