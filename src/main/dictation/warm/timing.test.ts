import { expect, test } from 'vitest'
import { warmLifeMs, warmRefreshAt, warmRetryDelay } from './timing'

test.each([
  ['no deadline told', 60, undefined, 20_000],
  ['a credential that soon runs out', 10, undefined, 5_000],
  ['one that is nearly over', 5, undefined, 5_000],
  ['a long deadline', 125, 500_000, 120_000],
  ['a long deadline and a shorter credential', 60, 90_000, 55_000],
])('a prepared session can be used for a limited time: %s', (_, expires_in, warm_claim_deadline_ms, life) => {
  expect(warmLifeMs({ expires_in, protocol: { warm_claim_deadline_ms } })).toBe(life)
})

test.each([
  ['an open stream before it can’t be claimed any more', 1_000, true, 5_000],
  ['a stream that doesn’t say when it is ready before its end', null, true, 15_000],
  ['a credential before its end', null, false, 15_000],
])('a prepared session is renewed in time: %s', (_, serverReadyAt, serverReadyEvent, refreshAt) => {
  const session = { expiresAt: 20_000, serverReadyAt, serverReadyEvent, serverReadyMaxAgeMs: 6_000 }
  expect(warmRefreshAt(session)).toBe(refreshAt)
})

test('the delay before a retry grows with each failure, up to a limit', () => {
  const waits = (isBusy: boolean) => [1, 2, 3, 6, 9].map(attempts => warmRetryDelay(attempts, isBusy))
  expect(waits(false)).toEqual([1_000, 2_000, 4_000, 30_000, 30_000])
  expect(waits(true)).toEqual([750, 1_500, 3_000, 3_000, 3_000])
})
