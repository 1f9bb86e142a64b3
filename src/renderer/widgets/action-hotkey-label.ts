import { acceleratorLabel } from '#shared/hotkeys/labels'
import { IS_MAC } from './platform'

/** How the key of an action is written on this computer. */
export function actionHotkeyLabel(hotkey: string): string {
  return acceleratorLabel(hotkey, IS_MAC ? 'mac' : 'windows')
}
