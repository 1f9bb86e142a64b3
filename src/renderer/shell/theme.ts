import { useEffect, useRef } from 'react'
import type { ThemePreference } from '#shared/settings/vocabulary'
import { useDesktopApi } from '../base/BridgeGate'

type Theme = 'light' | 'dark'

/** Scroll bars and other controls of the browser change at once; they wait until the page's colours have. */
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

/** Calls at once, and for "system" again whenever the system changes its mind. */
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

/** The theme of a window that follows the main window. Before the first snapshot, the page's address says it. */
export function useThemePreference(preference: ThemePreference): void {
  const api = useDesktopApi()
  useEffect(() => followTheme(preference, showTheme), [preference])
  // Ahead of the next snapshot.
  useEffect(() => api.onEagerTheme((next = 'system') => followTheme(next, showTheme)()), [api])
}

/** The main window's theme, which the desktop and the other windows take over. */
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
