// Where the desktop hides what is typed, Shift looks as if it were pressed alone at each capital letter.
import type { HotkeySettings } from './action-hotkeys'

const STAND_INS = {
  hotkey: 'CommandOrControl+Shift+Space',
  hotkeySecondary: '',
  capsuleHotkey: 'CommandOrControl+Alt+Space',
}

export function isShiftAlone(accelerator: string): boolean {
  return accelerator === 'LeftShift' || accelerator === 'RightShift'
}

/** The settings for such a desktop, whatever was chosen on another one. */
export function withoutShiftAlone<Settings extends HotkeySettings>(settings: Settings): Settings {
  const suited = { ...settings }
  const taken = [settings.hotkey, settings.hotkeySecondary, settings.capsuleHotkey]
  for (const name of ['hotkey', 'hotkeySecondary', 'capsuleHotkey'] as const) {
    if (isShiftAlone(settings[name])) suited[name] = taken.includes(STAND_INS[name]) ? '' : STAND_INS[name]
  }
  return suited
}
