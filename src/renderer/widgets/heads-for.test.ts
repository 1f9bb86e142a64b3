import { expect, test } from 'vitest'
import { headsFor } from './heads-for'

const submenu = { left: 300, right: 450, top: 100, bottom: 200 }

test.each([
  ['to its last row', { clientX: 200, movementX: 10, movementY: 8 }, true],
  ['down the menu', { clientX: 200, movementX: 1, movementY: 8 }, false],
  ['straight down', { clientX: 200, movementX: 0, movementY: 8 }, false],
  ['away from it', { clientX: 200, movementX: -10, movementY: 0 }, false],
  ['to the left, where it stands there', { clientX: 550, movementX: -10, movementY: 8 }, true],
])('tells whether the pointer heads for the submenu when it moves %s', (_, movement, expected) => {
  expect(headsFor({ clientY: 110, ...movement }, submenu)).toBe(expected)
})
