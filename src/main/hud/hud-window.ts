// The HUD's window: a small pill that never takes the focus from the application in which the user writes. It is
// made once, hidden and shown again, and made anew when its page is lost.
import type { AppWindow, Display, Size, WindowOptions } from '#desktop/contract'
import type { SessionPlatform } from '#shared/dictation/records'
import { HUD_SIZE, HUD_WIDE_SIZE } from '#shared/hud/layout'
import { getDesktop } from '../base/desktop'
import { mainLog } from '../base/log'
import { platformName } from '../base/platform'
import { isAppQuitting } from '../base/quitting'
import { runningSession } from '../base/running-session'
import { hudShouldShow, sendHudSnapshot } from '../base/session-view'
import { mainState } from '../base/state'
import { rendererUrl, withThemeQuery } from '../base/windows/address'
import { effectiveTheme, type ResolvedTheme } from '../base/windows/appearance'
import { loadOverlay, overlayOptions, watchOverlayPage } from '../base/windows/overlay'
import {
  type RecoveryDetails,
  type RecoveryReason,
  WindowRecovery,
  windowLoss,
} from '../base/windows/recovery'
import {
  applyHudSize,
  followHudDisplay,
  placeHud,
  resetHudPlacement,
  stopFollowingHudDisplay,
} from './hud-placement'

/** The page needs 680 ms for its exit. */
export const HUD_HIDE_DELAY_MS = 700

/** Where the window is cut out around the pill, its edge must not shine through in another colour. */
const PILL_COLOUR = '#1c1d20'

/**
 * Only the pill itself is to be seen, whatever the page's own style says. Where the window is cut out, it stands in the middle of
 * the window: at a scale of 1.25 the browser believes that to be wider than it is.
 */
const pageStyle = (platform: SessionPlatform) => `
html, body, #root, .hud-root {
  background: transparent !important;
  color-scheme: normal !important;
  margin: 0 !important;
  padding: 0 !important;
  width: ${platform === 'unknown' ? `${HUD_WIDE_SIZE.width}px` : '100%'} !important;
  height: 100% !important;
  overflow: visible !important;
}
html { background: ${platform === 'unknown' ? PILL_COLOUR : 'transparent'} !important; }`

let hideTimer: NodeJS.Timeout | undefined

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
  const window = getDesktop().windows.create(hudWindowOptions(platform))
  mainState.hudWindow = window
  mainState.hudWindowLoading = true
  mainState.hudVisible = false
  resetHudPlacement()
  watchHudWindow(window, url)
  if (!(await loadOverlay(window, { url, style: pageStyle(platform), platform }))) return
  resetHudPlacement()
  placeHud({ force: true })
  window.setIgnoreMouse(true, { forwardMoves: true })
  mainState.hudWindowLoading = false
  const { lastBroadcastedSnapshot } = mainState
  if (!lastBroadcastedSnapshot) return
  sendHudSnapshot(lastBroadcastedSnapshot)
  if (hudShouldShow(lastBroadcastedSnapshot)) showHud()
}

export function hudWindowOptions(platform: SessionPlatform): WindowOptions {
  return { ...overlayOptions(platform), ...HUD_SIZE, title: 'Nuvra HUD', focusable: false }
}

/** A window that was replaced no longer touches the state of its successor. */
function watchHudWindow(window: AppWindow, url: string): void {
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
  window.onOutdated(() => isCurrent() && recoverHudWindow('outdated'))
  watchOverlayPage(window, { name: 'hud', url }, ({ reason, exitCode }) => {
    if (isCurrent()) recoverHudWindow(reason, { exitCode, crashed: window.page.isCrashed() })
  })
}

/** Every snapshot that keeps the HUD up calls this again: nothing moves unless its content changed. */
export function showHud(): void {
  cancelHudHide()
  const { hudWindow, hudVisible } = mainState
  const loss = windowLoss(hudWindow)
  if (loss) {
    mainLog(`[nuv][hud] cannot show reason=${loss}`, 'warn')
    // Before the start has made its windows there is none to replace.
    if (mainState.bootstrapComplete) recoverHudWindow(loss)
  }
  if (loss || !hudWindow || mainState.hudWindowLoading) return
  const wasVisible = hudVisible && hudWindow.isVisible()
  if (hudWindow.isMinimized()) hudWindow.restore()
  const { display, size } = applyHudSize({ forcePosition: !wasVisible })
  mainState.hudVisible = true
  if (!wasVisible) {
    hudWindow.setAlwaysOnTop(true, 'screen-saver')
    hudWindow.showInactive()
  }
  hudWindow.moveToTop()
  followHudDisplay(display?.id ?? null)
  if (!wasVisible && display) logShown(hudWindow, display, size)
}

/** The page plays its exit first; a `showHud` meanwhile keeps the window. */
export function hideHud(): void {
  const { hudWindow } = mainState
  if (!hudWindow || !mainState.hudVisible || hideTimer) return
  stopFollowingHudDisplay()
  mainState.hudVisible = false
  if (!hudWindow.isDestroyed()) {
    hudWindow.setIgnoreMouse(true, { forwardMoves: true })
    // Where a window is cut out, nothing can fade: it is gone at once.
    hudWindow.setShape([])
  }
  hideTimer = setTimeout(() => {
    hideTimer = undefined
    if (mainState.hudWindow === hudWindow && !hudWindow.isDestroyed()) hudWindow.hide()
  }, HUD_HIDE_DELAY_MS)
}

export function cancelHudHide(): void {
  clearTimeout(hideTimer)
  hideTimer = undefined
}

function logShown(window: AppWindow, { id, scaleFactor, workArea }: Display, targetSize: Size): void {
  const details = {
    displayId: id,
    scaleFactor,
    workArea,
    bounds: window.bounds(),
    targetSize,
    visible: window.isVisible(),
    alwaysOnTop: window.isAlwaysOnTop(),
    minimized: window.isMinimized(),
    hasSession: runningSession() !== null,
    noticeKind: mainState.hudNotice?.kind ?? null,
  }
  mainLog(`[nuv][hud] show ${JSON.stringify(details)}`)
}
