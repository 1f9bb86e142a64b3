import type { HotkeyPlatform } from '#shared/hotkeys/rules'
import { platformName } from '../base/platform'

export function hotkeyPlatform(): HotkeyPlatform {
  return platformName() === 'macos' ? 'mac' : 'windows'
}
