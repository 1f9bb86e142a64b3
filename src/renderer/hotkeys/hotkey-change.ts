import {
  findFirstActionHotkeyConflict,
  type HotkeySettings,
  resolveActionHotkeyConflicts,
} from '#shared/hotkeys/action-hotkeys'
import { tryParseHotkey } from '#shared/hotkeys/grammar'
import { isTypingHotkey } from '#shared/hotkeys/rules'
import { isShiftAlone } from '#shared/hotkeys/shift-alone'

export type HotkeySettingName = keyof HotkeySettings

export const GLOBAL_HOTKEYS: readonly HotkeySettingName[] = ['hotkey', 'hotkeySecondary', 'capsuleHotkey']

/** True for hotkeys that work at any time. The others work only during a dictation. */
export function isGlobalHotkey(name: HotkeySettingName): boolean {
  return GLOBAL_HOTKEYS.includes(name)
}

/**
 * Returns a translation key that says why a hotkey can't be chosen, or `null` when it can. Two hotkeys can't
 * be the same, but a global hotkey may take over the key of an action (see `withHotkey`). Where the desktop
 * doesn't report what the user types (`hidesTyping`), the hotkey for quick notes may be a combination.
 */
export function hotkeyRefusal(
  settings: HotkeySettings,
  name: HotkeySettingName,
  accelerator: string,
  hidesTyping = false,
): string | null {
  if (!accelerator) return null
  if (!isGlobalHotkey(name)) {
    const isTaken = findFirstActionHotkeyConflict(withHotkey(settings, name, accelerator))
    return isTaken ? '操作快捷键不能与语音输入、快速笔记或其他操作快捷键相同' : null
  }
  const isCapsule = name === 'capsuleHotkey'
  if (hidesTyping) {
    const isTyped = isShiftAlone(accelerator) || (isCapsule && isTypingHotkey(accelerator))
    if (isTyped) return '打字时也会按到这个键，请加上 Ctrl 或 Alt'
  } else if (isCapsule && tryParseHotkey(accelerator)?.kind !== 'bare') {
    return '快速笔记快捷键只能是单个修饰键，如右 Shift'
  }
  const isTaken = GLOBAL_HOTKEYS.some(other => other !== name && settings[other] === accelerator)
  if (!isTaken) return null
  return isCapsule ? '快速笔记快捷键不能与语音输入或其他快捷键相同' : '快捷键不能与其他快捷键相同'
}

/** Returns the settings with a changed hotkey. An action loses its key if a global hotkey takes it over. */
export function withHotkey<Settings extends HotkeySettings>(
  settings: Settings,
  name: HotkeySettingName,
  accelerator: string,
): Settings {
  const changed = { ...settings, [name]: accelerator }
  return isGlobalHotkey(name) ? resolveActionHotkeyConflicts(changed) : changed
}
