import type { HotkeyPlatform } from '#shared/hotkeys/rules'

export type PagePlatform = 'macos' | 'windows' | 'unknown'

/** The operating system, for shortcut symbols, window corners and styles. Linux is "unknown". */
export function platformOf(browserPlatform: string): PagePlatform {
  const name = browserPlatform.toLowerCase()
  if (name.includes('mac')) return 'macos'
  return name.includes('win') ? 'windows' : 'unknown'
}

/**
 * True on Linux, where overlay windows can't be transparent. They are cut to the outline of their content
 * instead, so nothing in them can fade or slide out.
 */
export const lacksTransparentWindows = () => document.documentElement.dataset.platform === 'unknown'

export const IS_MAC = platformOf(navigator.platform) === 'macos'

/** The platform whose rules and key labels apply to hotkeys. */
export const HOTKEY_PLATFORM: HotkeyPlatform = IS_MAC ? 'mac' : 'windows'
