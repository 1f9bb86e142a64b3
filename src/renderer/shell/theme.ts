import { useEffect, useRef } from 'react'
import type { ThemePreference } from '#shared/settings/vocabulary'
import { useDesktopApi } from '../base/BridgeGate'

type Theme = 'light' | 'dark'

/**
 * Chromium's own controls change their colours without a transition. They wait this long, until the page's
 * colours have changed.
 */
const COLOR_SCHEME_DELAY_MS = 450

export function showTheme(theme: Theme): void {
  showColours(theme)
  showColorScheme(theme)
}

function showColours(theme: Theme): void {
  document.documentElement.dataset.theme = theme
}

function showColorScheme(theme: Theme): void {
  document.documentElement.style.colorScheme = theme
}

/** Calls `show` immediately, and for "system" again whenever the system's theme changes. */
function followTheme(preference: ThemePreference, show: (theme: Theme) => void): () => void {
  if (preference !== 'system') {
    show(preference === 'dark' ? 'dark' : 'light')
    return () => {}
  }
  const system = matchMedia('(prefers-color-scheme: dark)')
  const showSystem = () => show(system.matches ? 'dark' : 'light')
  showSystem()
  system.addEventListener('change', showSystem)
  return () => system.removeEventListener('change', showSystem)
}

/** Applies the theme of a secondary window. Before the first snapshot, the page's address names it. */
export function useThemePreference(preference: ThemePreference): void {
  const api = useDesktopApi()
  useEffect(() => followTheme(preference, showTheme), [preference])
  // Applies a new theme at once: this event comes earlier than the next snapshot.
  useEffect(() => api.onEagerTheme((next = 'system') => followTheme(next, showTheme)()), [api])
}

/** Applies the main window's theme, and passes it on to the application's other windows. */
export function useMainTheme(preference: ThemePreference): void {
  const api = useDesktopApi()
  const isFirst = useRef(true)
  useEffect(() => {
    void api.setNativeTheme(preference).catch(() => {})
    let colorScheme: ReturnType<typeof setTimeout> | undefined
    const stopFollowing = followTheme(preference, theme => {
      clearTimeout(colorScheme)
      showColours(theme)
      if (isFirst.current) showColorScheme(theme)
      else colorScheme = setTimeout(() => showColorScheme(theme), COLOR_SCHEME_DELAY_MS)
      isFirst.current = false
    })
    return () => {
      stopFollowing()
      clearTimeout(colorScheme)
    }
  }, [preference, api])
}
