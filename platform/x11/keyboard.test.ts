import { expect, test } from 'vitest'
import { Keyboard } from './keyboard'

const PLACE_OF_W = 25
const PLACE_OF_V = 55

/** What the layouts write with these two keys; the first is active. */
test.each([
  ['stays', 'Russian and US', { [PLACE_OF_W]: 'цw', [PLACE_OF_V]: 'мv' }, 0],
  ['stays', 'German Neo and US', { [PLACE_OF_W]: 'vw', [PLACE_OF_V]: 'pv' }, 0],
  ['changes for a moment', 'Greek and German Neo', { [PLACE_OF_W]: 'ςv', [PLACE_OF_V]: 'ωp' }, 1],
  ['changes for a moment', 'Russian, US and German Neo', { [PLACE_OF_W]: 'цwv', [PLACE_OF_V]: 'мvp' }, 1],
])('the layout %s when V is pressed with %s', (_, _layouts, written, expected) => {
  const keys: number[][][] = []
  for (const [code, letters] of Object.entries(written))
    keys[Number(code)] = [...letters].map(letter => [letter.charCodeAt(0)])
  expect(new Keyboard(keys, [], 0).layoutToPress('V')).toBe(expected)
})
