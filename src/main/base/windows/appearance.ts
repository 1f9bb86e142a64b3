import type { AppWindow, TitleBarOverlay } from '#desktop/contract'
import type { SessionPlatform } from '#shared/dictation/records'
import type { ThemePreference } from '#shared/settings/vocabulary'
import { getDesktop } from '../desktop'
import { platformName } from '../platform'
import { mainState } from '../state'

export type ResolvedTheme = 'light' | 'dark'

export const WINDOW_BACKGROUND_COLORS: Record<ResolvedTheme, string> = { light: '#e3e3e3', dark: '#161616' }

const TITLE_BAR_OVERLAY_COLORS: Record<ResolvedTheme, TitleBarOverlay> = {
  light: { color: '#e3e6e8', symbolColor: '#202124' },
  dark: { color: '#161616', symbolColor: '#f2f2f2' },
}

export function resolveTheme(preference: ThemePreference): ResolvedTheme {
  if (preference !== 'system') return preference
  return getDesktop().theme.isDark() ? 'dark' : 'light'
}

/** Returns the theme by the settings in the last snapshot: the chosen one, or that of the desktop. */
export function effectiveTheme(): ResolvedTheme {
  return resolveTheme(mainState.lastBroadcastedSnapshot?.settings.theme ?? 'system')
}

export function titleBarOverlayFor(theme: ResolvedTheme): TitleBarOverlay {
  return { ...TITLE_BAR_OVERLAY_COLORS[theme], height: 44 }
}

/** Adapts the title bar buttons to the theme. Only Windows draws them over the page. */
export function applyTitleBarOverlay(
  window: AppWindow | null,
  theme: ResolvedTheme,
  platform: SessionPlatform = platformName(),
): void {
  if (platform === 'windows' && window && !window.isDestroyed()) {
    window.setTitleBarOverlay(titleBarOverlayFor(theme))
  }
}
