import { sendEvent } from '../base/requests'
import { mainState } from '../base/state'

/** Many times a second: the text alone, to the two windows that show it while it grows. */
export function sendPartialText(): void {
  const { activePartialText: partialText, activePartialRawText: partialRawText } = mainState
  for (const window of [mainState.mainWindow, mainState.hudWindow]) {
    sendEvent(window, 'partialText', { partialText, partialRawText })
  }
}
