import { expect, test } from 'vitest'
import { currentHeading, headingOfLink, outlineWindow } from './headings'

test.each([
  [40, 34, { start: 11, end: 40 }],
  [40, 20, { start: 6, end: 35 }],
  [40, 2, { start: 0, end: 29 }],
  [5, 4, { start: 0, end: 5 }],
])('of %i headings, the outline has lines for those around number %i', (count, current, shown) => {
  expect(outlineWindow(count, current)).toEqual(shown)
})

test.each([
  ['the nearest one that is reached', [-900, -20, 60, 400], 1],
  ['the first one while none is reached', [120, 400], 0],
])('the current heading is %s', (_, tops, current) => {
  expect(currentHeading(tops)).toBe(current)
})

test.each([
  ['#hud-options', 1],
  ['#-getting-started', 2],
  ['#hud-options-1', 3],
  ['#%E5%AE%89%E8%A3%85', 4],
  ['#100%', undefined],
  ['./hud-options', undefined],
])('the link %s leads to heading %s', (href, expected) => {
  const texts = ['Contents', 'HUD options', '🚀 Getting started!', 'HUD: options', '安装']
  const headings = texts.map((text, pos) => ({ text, pos, level: 2 }))
  expect(headingOfLink(headings, href)?.pos).toBe(expected)
})
