import { expect, test } from 'vitest'
import { parseHotkey } from '#shared/hotkeys/grammar'
import { Keyboard } from './keyboard'

const PLACE_OF_W = 25
const PLACE_OF_V = 55

/** Creates the keys of a keyboard. `written` has the letters of each key by its code, one for each layout. */
function keysWith(written: Record<number, string>): number[][][] {
  const keys: number[][][] = []
  for (const [code, letters] of Object.entries(written))
    keys[Number(code)] = [...letters].map(letter => [letter.charCodeAt(0)])
  return keys
}

/**
 * The third column has the letters on the keys where a US keyboard has W and V, one for each layout. The
 * first layout is active.
 */
test.each([
  ['stays', 'Russian and US', { [PLACE_OF_W]: 'цw', [PLACE_OF_V]: 'мv' }, 0],
  ['stays', 'German Neo and US', { [PLACE_OF_W]: 'vw', [PLACE_OF_V]: 'pv' }, 0],
  ['changes for a moment', 'Greek and German Neo', { [PLACE_OF_W]: 'ςv', [PLACE_OF_V]: 'ωp' }, 1],
  ['changes for a moment', 'Russian, US and German Neo', { [PLACE_OF_W]: 'цwv', [PLACE_OF_V]: 'мvp' }, 1],
])('the active layout %s while V is pressed, with the layouts %s', (_, _layouts, written, expected) => {
  expect(new Keyboard(keysWith(written), [], 0).layoutToPress('V')).toBe(expected)
})

test.each([
  ['by its symbol', 'US and German Neo', { [PLACE_OF_W]: 'wv', [PLACE_OF_V]: 'vp' }, { symbol: 0x76 }],
  ['by its place', 'US and Russian', { [PLACE_OF_W]: 'wц', [PLACE_OF_V]: 'vм' }, { code: PLACE_OF_V }],
  ['not at all', 'German Neo and Russian', { [PLACE_OF_W]: 'vц', [PLACE_OF_V]: 'pм' }, null],
  ['not at all', 'only Russian', { [PLACE_OF_W]: 'ц', [PLACE_OF_V]: 'м' }, null],
])('V is pressed %s where %s may be active', (_, _layouts, written, expected) => {
  expect(new Keyboard(keysWith(written), [], 0).keyInAnyLayout('V')).toEqual(expected)
})

test('the right Alt key and F13 are found even if they have another function in the layout', () => {
  const keys: number[][][] = []
  keys[108] = [[0xfe03]]
  keys[191] = [[0x1008ff81]]
  const codeOf = (hotkey: string) => new Keyboard(keys, [], 0).find(parseHotkey(hotkey))?.code
  expect(['RightOption', 'F13', 'F14'].map(codeOf)).toEqual([108, 191, undefined])
})

test('a key press is converted to the character that it types', () => {
  const keys: number[][][] = []
  // Some keys of a Latin American keyboard, and one with a Cyrillic letter.
  keys[24] = [[0x71, 0x51, 0x40]]
  keys[34] = [[0xfe51, 0xfe57]]
  keys[36] = [[0xff0d]]
  keys[38] = [[0x6c6]]
  const keyboard = new Keyboard(keys, [], 0)
  const written = (code: number, modifiers = 0) => keyboard.characterOf({ code, modifiers })
  expect([written(24), written(24, 1), written(24, 128), written(38)]).toEqual(['q', 'Q', '@', 'a'])
  expect([written(34), written(36), written(24, 4)]).toEqual(['', null, null])
})
