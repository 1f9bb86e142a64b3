import { acceleratorLabel } from '#shared/hotkeys/labels'
import { HOTKEY_PLATFORM } from './platform'

/** How the key of an action is written on this computer. */
export function actionHotkeyLabel(hotkey: string): string {
  return acceleratorLabel(hotkey, HOTKEY_PLATFORM)
}
