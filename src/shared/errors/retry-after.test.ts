/*
 * Checks that only a positive number of seconds becomes a wait; the string "2" gives null.
 */
import { expect, test } from 'vitest'
import { retryAfterMs } from './retry-after'

test.each([
  [{ retry_after_sec: 2.5 }, 2_500],
  [{ retry_after_sec: 0 }, null],
  [{ retry_after_sec: -1 }, null],
  [{ retry_after_sec: '2' }, null],
  [[2], null],
  [undefined, null],
])('%j means a wait of %s ms', (details, milliseconds) => expect(retryAfterMs(details)).toBe(milliseconds))
