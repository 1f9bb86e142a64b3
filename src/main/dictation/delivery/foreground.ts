import type { SessionStopOptions } from '../../base/dictation-records'
import { mainState } from '../../base/state'
import { hasFocus } from '../../base/windows/focus'

/**
 * Whether the focus returns to the previously focused window once the text is inserted. It does if the user
 * has stopped the dictation by a click in Nuvra, or if a window of Nuvra has the focus.
 */
export function shouldRestoreForeground({ returnFocusAfterCommit }: SessionStopOptions = {}): boolean {
  const { mainWindow, hudWindow, capsuleWindow, debugWindow } = mainState
  return returnFocusAfterCommit === true || [mainWindow, hudWindow, capsuleWindow, debugWindow].some(hasFocus)
}
