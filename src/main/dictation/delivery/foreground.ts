import type { SessionStopOptions } from '../../base/dictation-records'
import { mainState } from '../../base/state'
import { hasFocus } from '../../base/windows/focus'

/**
 * Whether the window that had the focus before the insertion gets it back afterwards. It does if it is a
 * window of Nuvra, or if the user has stopped the dictation with a button or menu of Nuvra.
 */
export function shouldRestoreForeground({ returnFocusAfterCommit }: SessionStopOptions = {}): boolean {
  const { mainWindow, hudWindow, capsuleWindow, debugWindow } = mainState
  return returnFocusAfterCommit === true || [mainWindow, hudWindow, capsuleWindow, debugWindow].some(hasFocus)
}
