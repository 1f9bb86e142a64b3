/*
 * Checks which hotkeys may be chosen, which are kept from the focused application, which count as
 * typing, and how they are labelled. It also ties the Chinese texts in the rule and label tables
 * to the English translations.
 */
import { expect, test } from 'vitest'
import { UI_TEXT_EN } from '../i18n/en/index'
import { acceleratorLabel, SINGLE_KEY_LABELS } from './labels'
import { checkHotkey, HOTKEY_RULES, type HotkeyPlatform, isTypingHotkey, shouldSwallowHotkey } from './rules'

// Verdict and swallowing are separate: Ctrl+Y is "ok" on macOS but still swallowed, as a typing
// key with a modifier. Alt+F4 is swallowed only because it is dangerous, so Alt+F5 isn't.
test.each<[string, HotkeyPlatform, string, boolean]>([
  ['fn+f5', 'mac', 'reserved', true],
  ['Fn+F5', 'windows', 'ok', false],
  ['Ctrl+Y', 'windows', 'dangerous', true],
  ['Ctrl+Y', 'mac', 'ok', true],
  ['Alt+F4', 'windows', 'dangerous', true],
  ['Alt+F5', 'windows', 'ok', false],
  ['CommandOrControl+Shift+Space', 'windows', 'ok', true],
  ['Alt+;', 'windows', 'ok', true],
  ['Shift+Left', 'windows', 'ok', false],
  ['A', 'windows', 'ok', false],
  ['Fn', 'mac', 'ok', true],
  ['RightShift', 'mac', 'ok', false],
  ['constructor', 'mac', 'ok', false],
])('%s on %s is %s, swallowed: %s', (accelerator, platform, verdict, swallowed) => {
  expect(checkHotkey(accelerator, platform).verdict).toBe(verdict)
  expect(shouldSwallowHotkey(accelerator, platform)).toBe(swallowed)
})

test('keys without Ctrl and Alt count as typing, except function keys and single modifiers', () => {
  const typed = ['A', 'f', '7', ';', 'Shift+/', 'Space', 'Enter', 'Shift+Tab', 'Backspace', 'Escape', 'Up']
  // "Insert" is no key of the grammar, so it fails to parse and doesn't count as typing.
  const free = ['F1', 'Shift+F12', 'RightShift', 'RightOption', 'Fn', 'Ctrl+F', 'Alt+Space', 'Insert']
  expect([...typed, ...free].filter(isTypingHotkey)).toEqual(typed)
})

test.each([
  ['CommandOrControl+Shift+K', '⌘⇧K', 'Ctrl+Shift+K'],
  ['CommandOrControl+Up', '⌘Up', 'Ctrl+Up'],
  ['Fn+Up', '↑', '↑'],
  ['Left', '←', '←'],
  ['RightCommand', '右 ⌘', '右 Win'],
  ['Fn', 'Fn (Globe)', 'Fn'],
  ['F5', 'F5', 'F5'],
  ['', '', ''],
])('%j shows as %j on macOS and %j elsewhere', (accelerator, mac, windows) => {
  expect(acceleratorLabel(accelerator, 'mac')).toBe(mac)
  expect(acceleratorLabel(accelerator, 'windows')).toBe(windows)
})

test.each(['mac', 'windows'] as const)('every reason and key label on %s has an English text', platform => {
  const { reserved, dangerous } = HOTKEY_RULES[platform]
  const texts = [reserved, dangerous, SINGLE_KEY_LABELS[platform]].flatMap(table => [...table.values()])
  // Only texts with Chinese characters are looked up; labels such as "Fn (Globe)" need no entry.
  expect(texts.filter(text => /\p{Script=Han}/u.test(text) && !(text in UI_TEXT_EN))).toEqual([])
})
