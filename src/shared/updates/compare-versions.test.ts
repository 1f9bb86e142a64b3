/*
 * Checks the order of two versions by the sign of the result alone, since its size varies.
 */
import { expect, test } from 'vitest'
import { compareVersions } from './compare-versions'

// "next" isn't a number and counts as 0, so it is older than 0.0.1.
test.each([
  ['1.10.0', '1.9.9', 1],
  ['1.4.2', '1.5.0', -1],
  ['1.4', '1.4.0', 0],
  ['2.0.0.5', '2.0.0', 0],
  ['next', '0.0.1', -1],
])('version %s is compared with %s by the first three numbers', (a, b, order) =>
  expect(Math.sign(compareVersions(a, b))).toBe(order),
)
