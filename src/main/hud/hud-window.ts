// The HUD's window: a small pill near the bottom of the screen that never takes the focus from the application
// in which the user writes, and follows the pointer from display to display.
import type { AppWindow, Display, Rectangle, Size, WindowOptions } from '#desktop/contract'
import type { SessionPlatform } from '#shared/dictation/records'
import { HUD_SIZE, HUD_WIDE_SIZE } from '#shared/hud/layout'
import { type HudStatus, hudStatus } from '#shared/hud/status'
import { getDesktop } from '../base/desktop'
import { mt } from '../base/language'
import { mainLog } from '../base/log'
import { platformName } from '../base/platform'
import { hudSnapshotFor } from '../base/session-view'
import { mainState } from '../base/state'
import { hudPlacementRect } from './hud-placement'
import { hudShape } from './hud-shape'

/** The page needs 680 ms for its exit. */
export const HUD_HIDE_DELAY_MS = 700
const FOLLOW_INTERVAL_MS = 200
/** Desktops round sizes. */
const SIZE_TOLERANCE = 4

export type HudCrash = 'destroyed' | 'crashed'

let placement: { displayId: number; bounds: Rectangle } | null = null
let isCutWide = false
let growingWindow: AppWindow | null = null
let hideTimer: NodeJS.Timeout | undefined
let followTimer: NodeJS.Timeout | undefined
let followedDisplayId: number | null = null
let crashHandler: ((reason: HudCrash) => void) | null = null

export function hudWindowOptions(platform: SessionPlatform, bridge: string): WindowOptions {
  return {
    ...HUD_SIZE,
    title: 'Nuvra HUD',
    useContentSize: true,
    frame: false,
    transparent: true,
    hasShadow: false,
    resizable: false,
    movable: false,
    minimizable: false,
    maximizable: false,
    fullscreenable: false,
    skipTaskbar: true,
    alwaysOnTop: true,
    show: false,
    focusable: false,
    acceptFirstMouse: true,
    ...(platform === 'macos' && { type: 'panel' }),
    ...(platform === 'windows' && { thickFrame: false }),
    page: { bridge, backgroundThrottling: false },
  }
}

export function isWindowAlive(window: AppWindow | null): window is AppWindow {
  return windowLoss(window) === null
}

/** Why nothing can be shown in a window; null while it lives. */
export function windowLoss(window: AppWindow | null): HudCrash | null {
  if (!window || window.isDestroyed()) return 'destroyed'
  return window.page.isCrashed() ? 'crashed' : null
}

/** Called when the HUD is wanted and there is no living window to show. */
export function setHudCrashHandler(handler: ((reason: HudCrash) => void) | null): void {
  crashHandler = handler
}

/** With nothing to click in it the HUD lets the pointer through. */
export function isHudNoticeOnly(): boolean {
  const { hudNotice, activeSession, pendingHudSession } = mainState
  return hudNotice !== null && hudNotice.presentation !== 'hud' && !activeSession && !pendingHudSession
}

/** What the page is about to show: window and page always agree. */
function currentHudStatus(): HudStatus {
  const { activeSession, lastResult, sessionRejected, hudNotice, retryablePolish } = mainState
  const view = { activeSession, lastResult, sessionRejected, hudNotice, retryablePolish }
  return hudStatus(hudSnapshotFor({ ...view, partialText: null, partialRawText: null }), mt)
}

export function hudNeedsWideLayout(): boolean {
  return currentHudStatus().isWide
}

/**
 * A window that is cut out keeps its size and changes only its outline: a new size would show for a moment
 * without any.
 */
export function hudTargetSize(): Size {
  return platformName() === 'unknown' || hudNeedsWideLayout() ? HUD_WIDE_SIZE : HUD_SIZE
}

export function resetHudPlacement(): void {
  placement = null
}

/** Moves the HUD to the display with the pointer; costs nothing when it stands there already. */
export function placeHud({ size = hudTargetSize(), force = false } = {}): Display | null {
  const { hudWindow } = mainState
  if (!isWindowAlive(hudWindow)) return null
  const display = displayUnderPointer()
  const bounds = hudPlacementRect(display.workArea, size)
  if (force || placement?.displayId !== display.id || !isSameRectangle(placement.bounds, bounds)) {
    hudWindow.setBounds(bounds)
    placement = { displayId: display.id, bounds }
  }
  return display
}

/** Gives the HUD the size, the place and the way with the pointer that its content asks for. */
export function applyHudSize({ forcePosition = false } = {}): { display: Display | null; size: Size } {
  const { hudWindow } = mainState
  const size = hudTargetSize()
  const wasResized = hudWindow !== null && !hasPlacedSize(hudWindow.contentSize())
  const display = placeHud({ size, force: forcePosition || wasResized })
  if (hudWindow) cutOut(hudWindow)
  hudWindow?.setIgnoreMouse(isHudNoticeOnly(), { forwardMoves: true })
  return { display, size }
}

function cutOut(window: AppWindow): void {
  const status = currentHudStatus()
  const mustGrow = mainState.hudVisible && status.isWide && !isCutWide
  isCutWide = status.isWide && !mustGrow
  window.setShape(hudShape(window.contentSize().width, { ...status, isWide: isCutWide }))
  if (mustGrow && growingWindow !== window) void growOutline(window)
}

/** Not before the page has drawn what comes into sight at the sides. */
async function growOutline(window: AppWindow): Promise<void> {
  growingWindow = window
  await window.page.drawn().catch(() => {})
  growingWindow = null
  isCutWide = true
  if (mainState.hudVisible && !window.isDestroyed()) cutOut(window)
}

/** Every snapshot that keeps the HUD up calls this again: nothing moves unless its content changed. */
export function showHud(): void {
  cancelHudHide()
  const { hudWindow, hudVisible } = mainState
  const loss = windowLoss(hudWindow)
  if (loss) {
    mainLog(`[nuv][hud] cannot show reason=${loss}`, 'warn')
    crashHandler?.(loss)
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

/** No system tells when the pointer changes the display, so the visible HUD has to look. */
export function followHudDisplay(displayId: number | null): void {
  followedDisplayId = displayId
  followTimer ??= setInterval(() => {
    const { hudWindow, hudVisible } = mainState
    if (!hudWindow || hudWindow.isDestroyed() || !hudVisible) return stopFollowingHudDisplay()
    const { id } = displayUnderPointer()
    if (id === followedDisplayId) return
    followedDisplayId = id
    placeHud()
  }, FOLLOW_INTERVAL_MS)
}

export function stopFollowingHudDisplay(): void {
  clearInterval(followTimer)
  followTimer = undefined
  followedDisplayId = null
}

function displayUnderPointer(): Display {
  const { screen } = getDesktop()
  return screen.displayNearest(screen.cursorPoint())
}

function hasPlacedSize({ width, height }: Size): boolean {
  if (!placement) return false
  const { bounds } = placement
  return (
    Math.abs(width - bounds.width) <= SIZE_TOLERANCE && Math.abs(height - bounds.height) <= SIZE_TOLERANCE
  )
}

function isSameRectangle(one: Rectangle, other: Rectangle): boolean {
  return one.x === other.x && one.y === other.y && one.width === other.width && one.height === other.height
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
    hasSession: Boolean(mainState.activeSession ?? mainState.pendingHudSession),
    noticeKind: mainState.hudNotice?.kind ?? null,
  }
  mainLog(`[nuv][hud] show ${JSON.stringify(details)}`)
}
