import type { AppWindow } from '#desktop/contract'
import { mainState } from '../state'

/** The one of our windows in which the user works, if any. Panels only borrow the keys. */
export function ownWindowInFront(): AppWindow | null {
  const { mainWindow, agentWindow, debugWindow } = mainState
  return [mainWindow, agentWindow, debugWindow].find(hasFocus) ?? null
}

export function hasFocus(window: AppWindow | null): boolean {
  return window !== null && !window.isDestroyed() && window.isFocused()
}
