import { expect, test } from 'vitest'
import { currentHeading, outlineWindow } from './headings'

test.each([
  [40, 34, { start: 11, end: 40 }],
  [40, 20, { start: 6, end: 35 }],
  [40, 2, { start: 0, end: 29 }],
  [5, 4, { start: 0, end: 5 }],
])('of %i headings, those around number %i have a line', (count, current, shown) => {
  expect(outlineWindow(count, current)).toEqual(shown)
})

test.each([
  ['the nearest one that is reached', [-900, -20, 60, 400], 1],
  ['the first one while none is reached', [120, 400], 0],
])('the current heading is %s', (_, tops, current) => {
  expect(currentHeading(tops)).toBe(current)
})
