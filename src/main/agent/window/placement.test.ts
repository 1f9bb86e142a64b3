import { expect, test } from 'vitest'
import { fakeDisplay } from '../../base/testing/fake-desktop'
import { placeAgentWindow } from './placement'

const main = fakeDisplay(1, { x: 0, y: 0, width: 1920, height: 1080 })
const right = fakeDisplay(2, { x: 1920, y: 0, width: 1280, height: 800 })
const small = fakeDisplay(3, { x: 0, y: 0, width: 300, height: 250 })
const atTheTopRight = { x: 1476, y: 24, width: 420, height: 560 }
const onTheRight = { x: 2000, y: 100, width: 500, height: 400 }

test.each([
  ['the first one stands at the top right', null, [main], atTheTopRight],
  ['the next one comes where the last one was', onTheRight, [main, right], onTheRight],
  ['one of a display that is gone comes back within reach', onTheRight, [main], atTheTopRight],
  ['a mere edge is not within reach', { ...onTheRight, x: -450 }, [main], atTheTopRight],
  ['it never gets too small to use', null, [small], { x: -44, y: 24, width: 320, height: 280 }],
])('%s', (_, lastBounds, displays, bounds) =>
  expect(placeAgentWindow(lastBounds, displays, displays[0]!)).toEqual(bounds),
)
