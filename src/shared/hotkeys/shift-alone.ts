// Replaces hotkeys that are a single Shift key. On desktops that hide what the user types, every capital
// letter looks as if Shift were pressed alone.
import type { HotkeySettings } from './action-hotkeys'

const STAND_INS = {
  hotkey: 'CommandOrControl+Shift+Space',
  hotkeySecondary: '',
  capsuleHotkey: 'CommandOrControl+Alt+Space',
}

export function isShiftAlone(accelerator: string): boolean {
  return accelerator === 'LeftShift' || accelerator === 'RightShift'
}

/**
 * Replaces each single Shift key by a combination, except for the second dictation hotkey, which is cleared.
 * So is a hotkey whose combination is taken.
 */
export function withoutShiftAlone<Settings extends HotkeySettings>(settings: Settings): Settings {
  const suited = { ...settings }
  const taken = [settings.hotkey, settings.hotkeySecondary, settings.capsuleHotkey]
  for (const name of ['hotkey', 'hotkeySecondary', 'capsuleHotkey'] as const) {
    if (isShiftAlone(settings[name])) suited[name] = taken.includes(STAND_INS[name]) ? '' : STAND_INS[name]
  }
  return suited
}
