import type { HotkeyPlatform } from '#shared/hotkeys/rules'

export type PagePlatform = 'macos' | 'windows' | 'unknown'

/** Shortcut glyphs, window corners and the style sheet differ by it. */
export function platformOf(browserPlatform: string): PagePlatform {
  const name = browserPlatform.toLowerCase()
  if (name.includes('mac')) return 'macos'
  return name.includes('win') ? 'windows' : 'unknown'
}

/** Where windows can't be clear, the desktop cuts overlays along their outline: nothing can fade there, nor slide. */
export const isCutOut = () => document.documentElement.dataset.platform === 'unknown'

export const IS_MAC = platformOf(navigator.platform) === 'macos'

/** Whose rules and labels the keys follow. */
export const HOTKEY_PLATFORM: HotkeyPlatform = IS_MAC ? 'mac' : 'windows'
