import { acceleratorLabel } from '#shared/hotkeys/labels'
import { HOTKEY_PLATFORM } from './platform'

/** The label of an action's hotkey, with the names or symbols that keys have on this computer. */
export function actionHotkeyLabel(hotkey: string): string {
  return acceleratorLabel(hotkey, HOTKEY_PLATFORM)
}
