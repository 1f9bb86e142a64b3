// The window of the HUD: a small pill that never takes the focus from the application in which the user
// writes. It is hidden rather than closed, and created anew only if it is lost, as when its page crashes, or
// outdated.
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

/** Delay before the window is hidden. The exit animation of its page takes 680 ms. */
export const HUD_HIDE_DELAY_MS = 700

/**
 * The colour of the pill. On Linux, where the window is cut out around the pill, the page has it as its
 * background, so that no other colour is visible at the edge.
 */
const PILL_COLOUR = '#1c1d20'

/**
 * Style sheet that makes the page transparent around the pill, whatever the page's own styles say. On Linux,
 * where the window is cut out around the pill instead, the page has a fixed width, which keeps the pill in
 * the middle: at a scale of 1.25 the browser takes the window to be wider than it is.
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

/** Creates the HUD's window. Resolves when its page is loaded, or when the window is no longer needed. */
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

/** Handles events of the window. Those of a replaced window don't change the state of the new one. */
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

/**
 * Shows the HUD, or updates it if it is already visible. Called for most snapshots, so the window moves only
 * if its place or size has changed.
 */
export function showHud(): void {
  cancelHudHide()
  const { hudWindow, hudVisible } = mainState
  const loss = windowLoss(hudWindow)
  if (loss) {
    mainLog(`[nuv][hud] cannot show reason=${loss}`, 'warn')
    // Replace the lost window, except during the application's start, when there is none yet.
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

/** Hides the HUD after the exit animation of its page. If `showHud` is called meanwhile, the HUD stays. */
export function hideHud(): void {
  const { hudWindow } = mainState
  if (!hudWindow || !mainState.hudVisible || hideTimer) return
  stopFollowingHudDisplay()
  mainState.hudVisible = false
  if (!hudWindow.isDestroyed()) {
    hudWindow.setIgnoreMouse(true, { forwardMoves: true })
    // On Linux the window is cut out and can't fade, so an empty outline hides it at once.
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
