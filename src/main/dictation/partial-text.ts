import { sendEvent } from '../base/requests'
import { mainState } from '../base/state'

/**
 * Sends the recognised or polished text to the main window and the HUD, which show it while it grows. Since
 * this happens many times a second, the pages get the text alone and not a whole snapshot.
 */
export function sendPartialText(): void {
  const { activePartialText: partialText, activePartialRawText: partialRawText } = mainState
  for (const window of [mainState.mainWindow, mainState.hudWindow]) {
    sendEvent(window, 'partialText', { partialText, partialRawText })
  }
}
