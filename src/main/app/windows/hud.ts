import type { AppWindow } from '#desktop/contract'
import type { SessionPlatform } from '#shared/dictation/records'
import { getDesktop } from '../../base/desktop'
import { mainLog } from '../../base/log'
import { platformName } from '../../base/platform'
import { isAppQuitting } from '../../base/quitting'
import { hudShouldShow, sendHudSnapshot } from '../../base/session-view'
import { mainState } from '../../base/state'
import { PAGE_BRIDGE, rendererUrl, urlWithoutHashAndQuery, withThemeQuery } from '../../base/windows/address'
import { effectiveTheme, type ResolvedTheme } from '../../base/windows/appearance'
import { guardWindowNavigation } from '../../base/windows/navigation'
import { type RecoveryDetails, type RecoveryReason, WindowRecovery } from '../../base/windows/recovery'
import { hudWindowOptions, isWindowAlive, placeHud, resetHudPlacement, showHud } from '../../hud/hud-window'

/** Where the window is cut out around the pill, its edge must not shine through in another colour. */
const PILL_COLOUR = '#1c1d20'

/** Only the pill itself is to be seen, whatever the page's own style says. */
const pageStyle = (platform: SessionPlatform) => `
html, body, #root, .hud-root {
  background: transparent !important;
  color-scheme: normal !important;
  margin: 0 !important;
  padding: 0 !important;
  width: 100% !important;
  height: 100% !important;
  overflow: visible !important;
}
html { background: ${platform === 'unknown' ? PILL_COLOUR : 'transparent'} !important; }`

const recovery = new WindowRecovery(
  'hud',
  () => mainState.hudWindow,
  () => createHudWindow(),
)

export function recoverHudWindow(reason: RecoveryReason, details?: RecoveryDetails): Promise<void> | null {
  return recovery.recover(reason, details)
}

/** Finishes when the page is loaded and prepared, or when the window is no longer wanted. */
export async function createHudWindow(
  theme: ResolvedTheme = effectiveTheme(),
  platform = platformName(),
): Promise<void> {
  const url = withThemeQuery(rendererUrl('hud'), theme)
  const window = getDesktop().windows.create(hudWindowOptions(platform, PAGE_BRIDGE))
  mainState.hudWindow = window
  mainState.hudWindowLoading = true
  mainState.hudVisible = false
  resetHudPlacement()
  watchHudWindow(window, url)
  if (platform !== 'unknown') window.setAlwaysOnTop(true, 'screen-saver')
  if (platform === 'macos') {
    window.setExcludedFromWindowsMenu(true)
    window.setVisibleOnAllWorkspaces(true, { visibleOnFullScreen: true })
  }
  guardWindowNavigation(window, url)

  const isUnwanted = () => window.isDestroyed() || isAppQuitting()
  try {
    await window.loadUrl(url)
    if (isUnwanted()) return
    await window.page.insertStyleSheet(pageStyle(platform))
    if (isUnwanted()) return
    if (!isWindowAlive(window)) throw new Error('HUD renderer crashed during load')
  } catch (error) {
    if (isUnwanted()) return
    window.destroy()
    throw error
  }
  resetHudPlacement()
  placeHud({ force: true })
  window.setIgnoreMouse(true, { forwardMoves: true })
  mainState.hudWindowLoading = false
  const { lastBroadcastedSnapshot } = mainState
  if (!lastBroadcastedSnapshot) return
  sendHudSnapshot(lastBroadcastedSnapshot)
  if (hudShouldShow(lastBroadcastedSnapshot)) showHud()
}

/** A window that was replaced no longer touches the state of its successor. */
function watchHudWindow(window: AppWindow, url: string): void {
  const { page } = window
  const isCurrent = () => mainState.hudWindow === window
  window.onClose(event => {
    if (isAppQuitting()) return
    event.preventDefault()
    window.hide()
    if (isCurrent()) mainState.hudVisible = false
    mainLog('[nuv][hud] close prevented; hidden instead')
  })
  window.onClosed(() => {
    if (isCurrent()) {
      mainState.hudWindow = null
      mainState.hudWindowLoading = false
      mainState.hudVisible = false
      resetHudPlacement()
    }
    mainLog('[nuv][hud] window closed')
  })
  page.onGone(details => {
    mainLog(`[nuv][hud] render-process-gone ${JSON.stringify(details)}`, 'warn')
    if (!isCurrent() || isAppQuitting()) return
    recoverHudWindow(details.reason, { exitCode: details.exitCode, crashed: page.isCrashed() })
  })
  page.onLoadFailed(({ code, description, url: failedUrl, isMainFrame }) => {
    if (code === -3) return
    const isEntry = urlWithoutHashAndQuery(failedUrl) === urlWithoutHashAndQuery(url)
    mainLog(
      `[nuv][hud] did-fail-load code=${code} description=${description} entry=${isEntry} mainFrame=${isMainFrame}`,
      'error',
    )
  })
  page.onUnresponsive(() => mainLog('[nuv][hud] renderer unresponsive', 'warn'))
}
