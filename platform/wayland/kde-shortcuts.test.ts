import { expect, test } from 'vitest'
import { parseHotkey } from '#shared/hotkeys/grammar'
import { kdeKeyOf } from './kde-shortcuts'

test.each([
  ['Ctrl+Shift+Space', 0x0600_0020],
  ['Alt+K', 0x0800_004b],
  ['Escape', 0x0100_0000],
  ['Left', 0x0100_0012],
  ['F12', 0x0100_003b],
  ['RightShift', null],
])("the hotkey %s is converted to Plasma's number for it", (accelerator, key) => {
  expect(kdeKeyOf(parseHotkey(accelerator))).toBe(key)
})
