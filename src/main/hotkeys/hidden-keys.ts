import { getDesktop } from '../base/desktop'

const WAYS_OUT = {
  'newer-gnome':
    '在这个版本的 GNOME 上，快捷键只在 X11 应用中有效。登录时请选择「GNOME on Xorg」，或升级到 GNOME 48 或更新版本。',
  'other-desktop':
    '在这个桌面上，快捷键只在 X11 应用中有效。请改用 GNOME 48 或更新版本、KDE Plasma 或 X11 会话。',
}

/**
 * Returns why registered hotkeys have no effect in most applications on this desktop, with advice for the
 * user. `null` when they work everywhere.
 */
export function hiddenKeys(): { source: string } | null {
  const missing = getDesktop().permissions.missingForAccessibility()
  return missing && { source: WAYS_OUT[missing] }
}
