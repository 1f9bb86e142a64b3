// Places the HUD near the bottom of the display with the pointer, and adapts its width to its content.
import type { AppWindow, Display, Rectangle, Size } from '#desktop/contract'
import { HUD_SIZE, HUD_WIDE_SIZE } from '#shared/hud/layout'
import { type HudStatus, hudStatus } from '#shared/hud/status'
import { getDesktop } from '../base/desktop'
import { mt } from '../base/language'
import { mainLog } from '../base/log'
import { platformName } from '../base/platform'
import { hudSnapshotFor } from '../base/session-view'
import { mainState } from '../base/state'
import { isWindowAlive } from '../base/windows/recovery'
import { hudShape } from './hud-shape'

const GAP_BELOW = 32
const FOLLOW_INTERVAL_MS = 200
/** Difference in pixels up to which two sizes count as equal, since desktops round the sizes of windows. */
const SIZE_TOLERANCE = 4

let placement: { displayId: number; bounds: Rectangle } | null = null
let isCutWide = false
let growingWindow: AppWindow | null = null
let followTimer: NodeJS.Timeout | undefined
let followedDisplayId: number | null = null

/** The bounds of the HUD: centred near the bottom of the work area, and never outside of it. */
export function hudPlacementRect(workArea: Rectangle, size: Size): Rectangle {
  const width = Math.min(size.width, workArea.width)
  const height = Math.min(size.height, workArea.height)
  return {
    x: workArea.x + Math.round((workArea.width - width) / 2),
    y: Math.max(workArea.y, workArea.y + workArea.height - height - GAP_BELOW),
    width,
    height,
  }
}

/** True when the HUD shows only a notice that lets clicks through to the window below it. */
export function isHudNoticeOnly(): boolean {
  const { hudNotice, activeSession, pendingHudSession } = mainState
  return hudNotice !== null && hudNotice.presentation !== 'hud' && !activeSession && !pendingHudSession
}

/** What the HUD's page is about to show. The page calls the same function, so size and content agree. */
function currentHudStatus(): HudStatus {
  const { activeSession, lastResult, sessionRejected, hudNotice, retryablePolish } = mainState
  const view = { activeSession, lastResult, sessionRejected, hudNotice, retryablePolish }
  return hudStatus(hudSnapshotFor({ ...view, partialText: null, partialRawText: null }), mt)
}

export function hudNeedsWideLayout(): boolean {
  return currentHudStatus().isWide
}

/**
 * The size of the HUD's window. On Linux, where the window is cut out around the pill, it is always the wide
 * one and only the outline changes: after a change of size, the window would be visible without an outline
 * for a moment.
 */
export function hudTargetSize(): Size {
  return platformName() === 'unknown' || hudNeedsWideLayout() ? HUD_WIDE_SIZE : HUD_SIZE
}

export function resetHudPlacement(): void {
  placement = null
}

/**
 * Places the HUD on the display with the pointer. Does nothing if it is there already, unless `force` is set.
 */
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

/** Called when a display was connected, disconnected or changed. Places the HUD again. */
export function relayoutForDisplayChange(): void {
  const { hudWindow, hudVisible } = mainState
  resetHudPlacement()
  placeHud({ force: true })
  if (hudVisible && isWindowAlive(hudWindow)) {
    mainLog(`[nuv][hud] display geometry changed bounds=${JSON.stringify(hudWindow.bounds())}`)
  }
}

/** Adapts size, position and outline of the HUD to its content, and whether clicks go through it. */
export function applyHudSize({ forcePosition = false } = {}): { display: Display | null; size: Size } {
  const { hudWindow } = mainState
  const size = hudTargetSize()
  const wasResized = hudWindow !== null && !hasPlacedSize(hudWindow.contentSize())
  const display = placeHud({ size, force: forcePosition || wasResized })
  if (hudWindow) updateOutline(hudWindow)
  hudWindow?.setIgnoreMouse(isHudNoticeOnly(), { forwardMoves: true })
  return { display, size }
}

function updateOutline(window: AppWindow): void {
  const status = currentHudStatus()
  const mustGrow = mainState.hudVisible && status.isWide && !isCutWide
  isCutWide = status.isWide && !mustGrow
  window.setShape(hudShape(window.contentSize().width, { ...status, isWide: isCutWide }))
  if (mustGrow && growingWindow !== window) void growOutline(window)
}

/** Widens the outline as soon as the page has drawn the parts that become visible at the sides. */
async function growOutline(window: AppWindow): Promise<void> {
  growingWindow = window
  await window.page.drawn().catch(() => {})
  growingWindow = null
  isCutWide = true
  if (mainState.hudVisible && !window.isDestroyed()) updateOutline(window)
}

/**
 * Makes the HUD follow the pointer to another display. The desktop layer has no event for that, so the
 * position of the pointer is polled while the HUD is visible.
 */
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
