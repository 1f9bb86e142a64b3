import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { recordSteadyClock } from './steady-clock'

const FIRST_START = Date.UTC(2026, 5, 1)
const DAY_MS = 24 * 60 * 60 * 1000

let folder: string
beforeEach(() => {
  folder = mkdtempSync(path.join(tmpdir(), 'steady-clock-'))
})
afterEach(() => {
  vi.useRealTimers()
  rmSync(folder, { recursive: true })
})

test.each([
  ['runs on', [0, 1, 28, 55], null],
  ['differs by hours with each start', [0, 0.4, 0.1, 0.9, 0.5], null],
  ['is behind', [0, -365], -365],
  ['is right again after a year behind', [0, -365, -364, 1, 2], 1],
  ['is right again after a month behind', [0, -31, -30, 1, 2], 1],
  ['was behind from the first start', [-365, 1, 2], 1],
  ['is ahead by a month', [0, 28], 28],
  ['is right again after it was ahead', [0, 25_000, 1, 2, 29], 1],
])('a clock that %s, with starts on the days %j, is steady since day %s', async (_, days, since) => {
  let steadySince = 0
  for (const day of days) {
    vi.useFakeTimers({ toFake: ['Date'], now: FIRST_START + day * DAY_MS })
    steadySince = (await recordSteadyClock(folder)).steadySince
  }
  expect(steadySince).toBe(since === null ? 0 : FIRST_START + since * DAY_MS)
})

test('the last jump of the clock is still known after an update from a version that stored less', async () => {
  const now = Date.now()
  const stored = { last: now, latest: now, steadySince: now - DAY_MS }
  writeFileSync(path.join(folder, 'starts.json'), JSON.stringify(stored))
  expect(await recordSteadyClock(folder)).toEqual({ steadySince: now - DAY_MS, beforeJump: 0 })
})
