import type { SessionStopOptions } from '../../base/dictation-records'
import { mainState } from '../../base/state'
import { hasFocus } from '../../base/windows/focus'

/** The user who clicked in one of our own windows wants to go back to where the text went. */
export function shouldRestoreForeground({ returnFocusAfterCommit }: SessionStopOptions = {}): boolean {
  const { mainWindow, hudWindow, capsuleWindow, debugWindow } = mainState
  return returnFocusAfterCommit === true || [mainWindow, hudWindow, capsuleWindow, debugWindow].some(hasFocus)
}
