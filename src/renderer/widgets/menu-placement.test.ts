/*
 * Checks where menus open, mostly in a window of 800 by 600 pixels. The functions work on plain
 * numbers, so no page has to be rendered, and each expected value can be worked out from the
 * sizes, gaps and margins.
 */
import { expect, test } from 'vitest'
import { placeMenu, placeMenuBeside, placeMenuOfButton, placeSelectMenu } from './menu-placement'

const window = { width: 800, height: 600 }

test.each([
  ['in the open', { left: 100, top: 100 }, { left: 100, top: 100 }],
  ['ten pixels above the lower edge', { left: 100, top: 590 }, { left: 100, top: 390 }],
  ['at the right edge', { left: 790, top: 100 }, { left: 640, top: 100 }],
])('a context menu opened %s stays in the window', (_, pointer, expected) => {
  expect(placeMenu(pointer, { width: 150, height: 200 }, window)).toEqual(expected)
})

// Ending at the pointer would put the menu at 10 - 150 = -140 and 10 - 200 = -190, so both are
// raised to 0.
test('a context menu that is larger than the window begins at the upper left corner', () => {
  const small = { width: 120, height: 90 }
  expect(placeMenu({ left: 10, top: 10 }, { width: 150, height: 200 }, small)).toEqual({ left: 0, top: 0 })
})

const button = { left: 660, right: 700, top: 100, bottom: 128 }
const lowButton = { ...button, top: 500, bottom: 528 }

// Below the low button, 600 - 8 - 534 = 58 pixels remain, but above it 494 - 8 = 486. Its menu
// therefore opens above, at 494 - 200 = 294, or at 8 when the rows fill all the room.
test.each([
  ['below', button, 200, { top: 134, maxHeight: 458 }],
  ['above, near the lower edge', lowButton, 200, { top: 294, maxHeight: 486 }],
  ['below to the edge, with many rows', button, 600, { top: 134, maxHeight: 458 }],
  ['above from the edge, with many rows', lowButton, 600, { top: 8, maxHeight: 486 }],
])('the menu of a button opens %s, aligned with its right or its left edge', (_, place, height, expected) => {
  const size = { width: 150, height }
  expect(placeMenuOfButton(place, 'right', size, window)).toEqual({ ...expected, left: 550 })
  // Beginning at the button's left edge, 660, the menu would end at 810, so it moves to 800 - 8 -
  // 150 = 642.
  expect(placeMenuOfButton(place, 'left', size, window)).toEqual({ ...expected, left: 642 })
})

test('a submenu opens on the other side of its item where the window ends, and stays above the lower edge', () => {
  const size = { width: 150, height: 200 }
  expect(placeMenuBeside({ left: 100, right: 250, top: 100 }, size, window)).toEqual({ left: 254, top: 100 })
  // To the right it would end at 754 + 150 = 904, so it ends 4 pixels before the item instead: 600
  // - 4 - 150 = 446.
  expect(placeMenuBeside({ left: 600, right: 750, top: 500 }, size, window)).toEqual({ left: 446, top: 400 })
})

const control = (top: number, left = 20) => ({ top, bottom: top + 32, left, width: 180 })

// In the last case, 50 pixels remain below and 8 above. The menu stays below, and its height is
// raised to the minimum of 120.
test.each([
  ['below, where there is room', 100, 200, 600, { placement: 'below', top: 136, maxHeight: 260 }],
  ['above, ending at its control', 560, 200, 600, { placement: 'above', top: 356, maxHeight: 260 }],
  [
    'below with its least height when neither side has room',
    20,
    400,
    114,
    { placement: 'below', top: 56, maxHeight: 120 },
  ],
])('the menu of a select opens %s', (_, top, content, windowHeight, expected) => {
  const size = { width: 180, height: content }
  expect(placeSelectMenu(control(top), size, { width: 800, height: windowHeight })).toEqual({
    ...expected,
    left: 20,
    minWidth: 180,
  })
})

test('the menu of a select at the right edge stays in the window', () =>
  expect(placeSelectMenu(control(100, 610), { width: 300, height: 200 }, window).left).toBe(492))
