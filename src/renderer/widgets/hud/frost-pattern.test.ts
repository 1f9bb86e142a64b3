import { expect, test } from 'vitest'
import { buildFrostPattern } from './frost-pattern'

test('a seed always gives the same frost, and another seed gives a different one', () => {
  const frost = buildFrostPattern(7)
  expect(buildFrostPattern(7)).toEqual(frost)
  expect(buildFrostPattern(8)).not.toEqual(frost)
  expect(frost.needles.length).toBeGreaterThan(30)
  expect(frost.grains.length).toBeGreaterThan(100)
})

test('no grain covers the text, and all grains are visible when the frost has finished growing', () => {
  const { grains } = buildFrostPattern(7)
  const covered = grains.filter(({ anchor, x, y }) => anchor === 'right' && x < -64 && y > 11 && y < 34)
  expect(covered).toEqual([])
  expect(Math.max(...grains.map(({ start }) => start))).toBeLessThan(2.2 - 0.45)
})
