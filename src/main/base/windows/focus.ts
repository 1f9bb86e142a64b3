import type { AppWindow } from '#desktop/contract'
import { mainState } from '../state'

/**
 * Returns the main, agent or debug window if it has the keyboard focus, otherwise `null`. The capsule doesn't
 * count, since it takes the focus only for a moment.
 */
export function ownWindowInFront(): AppWindow | null {
  const { mainWindow, agentWindow, debugWindow } = mainState
  return [mainWindow, agentWindow, debugWindow].find(hasFocus) ?? null
}

export function hasFocus(window: AppWindow | null): boolean {
  return window !== null && !window.isDestroyed() && window.isFocused()
}
