import { expect, test } from 'vitest'
import { type EdgePixel, outlineOf, wholePixels } from './outline'

const PILL = { x: 0, y: 0, width: 204, height: 44, radius: { top: 22, bottom: 22 } }
const TRAY = { x: 11, y: 42, width: 182, height: 28, radius: { top: 0, bottom: 14 } }

test.each([1, 1.25, 2])('an outline covers the area of its boxes, and no pixel twice, at scale %s', scale => {
  const { solid, edge } = outlineOf([PILL], scale)
  const name = (x: number, y: number) => `${x} ${y}`
  const inside = solid.flatMap(({ x, y, width, height }) =>
    Array.from({ length: width * height }, (_, index) =>
      name(x + (index % width), y + Math.floor(index / width)),
    ),
  )
  const pixels = new Set(inside)
  expect(pixels.size).toBe(inside.length)
  expect(edge.filter(({ x, y }) => pixels.has(name(x, y)))).toEqual([])
  const isBesideInside = ({ x, y, inwards }: EdgePixel) => pixels.has(name(x + inwards.x, y + inwards.y))
  expect(edge.every(isBesideInside), 'each gets its colour from inside').toBe(true)
  const area = (204 - 44) * 44 + Math.PI * 22 ** 2
  const covered = pixels.size + edge.reduce((sum, { share }) => sum + share, 0)
  expect(covered / (area * scale ** 2)).toBeCloseTo(1, 2)
  expect(wholePixels({ solid, edge }).length).toBeGreaterThan(solid.length)
})

test('where boxes overlap, no edge pixels lie inside the outline', () => {
  const { edge } = outlineOf([PILL, TRAY], 1)
  expect(edge.filter(({ x, y }) => x > 11 && x < 192 && y >= 42 && y < 56)).toEqual([])
})
