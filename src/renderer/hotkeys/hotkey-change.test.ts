/*
 * Checks which hotkeys a setting refuses, and what happens to an action whose key is taken over.
 * The cases share one settings object, which `withHotkey` copies instead of changing.
 */
import { expect, test } from 'vitest'
import { DEFAULT_SETTINGS } from '#shared/settings/schema'
import { type HotkeySettingName, hotkeyRefusal, withHotkey } from './hotkey-change'

const settings = { ...DEFAULT_SETTINGS, hotkey: 'F9', capsuleHotkey: 'RightShift', noteActionHotkey: 'Left' }

// A row without a third value expects `null`. `hotkey` may be set to `F9` again because a setting
// isn't compared with itself.
test.each<[HotkeySettingName, string, string?]>([
  ['hotkeySecondary', 'F9', '快捷键不能与其他快捷键相同'],
  ['hotkeySecondary', 'RightShift', '快捷键不能与其他快捷键相同'],
  ['hotkeySecondary', 'Left'],
  ['hotkey', 'F9'],
  ['hotkey', ''],
  ['capsuleHotkey', 'CommandOrControl+K', '快速笔记快捷键只能是单个修饰键，如右 Shift'],
  ['capsuleHotkey', 'RightControl'],
  ['translationActionHotkey', 'Left', '操作快捷键不能与语音输入、快速笔记或其他操作快捷键相同'],
  ['noteActionHotkey', 'Left'],
])('%s as "%s" is refused because of: %s', (name, accelerator, refusal) =>
  expect(hotkeyRefusal(settings, name, accelerator)).toBe(refusal ?? null),
)

// The fourth argument turns the rules around for quick notes: a combination with Ctrl and Alt is
// possible, but Shift alone isn't.
test.each<[HotkeySettingName, string, boolean]>([
  ['capsuleHotkey', 'CommandOrControl+Alt+K', true],
  ['capsuleHotkey', 'Shift+K', false],
  ['capsuleHotkey', 'LeftShift', false],
  ['hotkeySecondary', 'LeftShift', false],
  ['hotkeySecondary', 'RightControl', true],
])('where the desktop hides typing, %s can be "%s": %s', (name, accelerator, isPossible) =>
  expect(hotkeyRefusal(settings, name, accelerator, true) === null).toBe(isPossible),
)

test('a dictation hotkey can take over the key of an action, which then has none', () => {
  expect(withHotkey(settings, 'hotkeySecondary', 'Left')).toMatchObject({
    hotkeySecondary: 'Left',
    noteActionHotkey: '',
  })
})
