import { expect, test } from 'vitest'
import { capsuleWindowBounds } from './placement'

const workArea = { x: 0, y: 30, width: 1280, height: 770 }

test('a panel opens in the middle, and keeps its top while there is room below', () => {
  const placed = (height: number, top?: number) =>
    capsuleWindowBounds({ workArea, scaleFactor: 1 }, height, top)
  expect(placed(300)).toEqual({ x: 934, y: 265, width: 338, height: 300 })
  expect([placed(500, 265).y, placed(5_000, 265).y, placed(300, 42).y]).toEqual([265, 42, 42])
})

test.each([1.25, 1.5, 1.75])('at a scale of %d the edges of the panel lie on whole pixels', scaleFactor => {
  const { x, y, width, height } = capsuleWindowBounds({ workArea, scaleFactor }, 213)
  expect([x, y, width, height].map(length => (length * scaleFactor) % 1)).toEqual([0, 0, 0, 0])
  expect([x + width <= 1280 - 4, width >= 338, height >= 213]).toEqual([true, true, true])
})
