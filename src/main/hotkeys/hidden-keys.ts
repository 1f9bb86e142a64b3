import { getDesktop } from '../base/desktop'
import { platformName } from '../base/platform'

/** Why a key may stay without effect although it is registered. On macOS the registration itself tells. */
export function hiddenKeys(): { source: string } | null {
  const isPossible = platformName() === 'macos' || getDesktop().permissions.isTrustedForAccessibility(false)
  return isPossible ? null : { source: '当前是 Wayland 会话，快捷键只在 X11 应用中有效' }
}
