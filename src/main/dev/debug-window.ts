import { EVENT_CHANNELS } from '#shared/ipc/channels'
import { getDesktop } from '../base/desktop'
import { platformName } from '../base/platform'
import { isAppQuitting } from '../base/quitting'
import { sendEncodedSnapshot } from '../base/snapshot-encoders'
import { mainState } from '../base/state'
import { PAGE_BRIDGE, rendererUrl, withThemeQuery } from '../base/windows/address'
import { appIconPath } from '../base/windows/icons'
import { guardWindowNavigation } from '../base/windows/navigation'
import { isWindowAlive, windowLoss } from '../base/windows/recovery'

/** Shows the debug window, or hides it if it is visible and has the focus. */
export async function toggleDebugWindow(): Promise<void> {
  const wasThere = isWindowAlive(mainState.debugWindow)
  await createDebugWindow()
  const { debugWindow: window, lastBroadcastedSnapshot: snapshot } = mainState
  if (!window) return
  if (wasThere && window.isVisible() && window.isFocused()) return window.hide()
  window.show()
  window.focus()
  if (snapshot) sendEncodedSnapshot(window, EVENT_CHANNELS.snapshot, snapshot)
}

/**
 * Creates the debug window if there is no working one, and resolves when its page is loaded. If that fails,
 * the window is closed.
 */
export async function createDebugWindow(): Promise<void> {
  const loss = windowLoss(mainState.debugWindow)
  if (!loss) return
  if (loss === 'crashed') mainState.debugWindow?.destroy()
  const window = getDesktop().windows.create({
    title: 'Nuvra · Debug',
    width: 820,
    height: 720,
    show: false,
    backgroundColor: '#ececec',
    page: { bridge: PAGE_BRIDGE },
    ...(platformName() !== 'macos' && { icon: appIconPath() }),
  })
  mainState.debugWindow = window
  window.onClose(event => {
    if (isAppQuitting()) return
    // Only hide the window, so that the page keeps its state.
    event.preventDefault()
    window.hide()
  })
  window.onClosed(() => {
    if (mainState.debugWindow === window) mainState.debugWindow = null
  })
  const url = withThemeQuery(rendererUrl('debug'), 'light')
  guardWindowNavigation(window, url)
  try {
    await window.loadUrl(url)
  } catch (error) {
    window.destroy()
    throw error
  }
}
