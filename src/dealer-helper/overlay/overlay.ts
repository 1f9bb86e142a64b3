// The overlay: a view above all sites that shows tooltips and notices in bubbles. It is clipped to its
// bubbles, so that clicks beside them reach the sites.
import { isDeepStrictEqual } from 'node:util'
import type { View } from '#desktop/contract'
import type { DealerOverlayNotice, DealerOverlayState, DealerTooltipRequest } from '#shared/dealer/overlay'
import type { Rectangle } from '#shared/geometry'
import { sendEventToPage } from '../../main/base/requests'
import { overlap, sameRect } from '../workspace/rects'
import type { DealerWindowManager } from '../workspace/window-manager'
import type { Bubble, OverlayContent } from './content'

const GAP = 8

/**
 * Corner radii of the bubbles, the same as in the style sheets of the overlay's page. On Linux, that page
 * draws square corners, and only the shape of the view rounds them.
 */
const CORNER_RADII = { tooltip: 7, notice: 18, paneNotice: 12 }

export function setOverlayTooltip(manager: DealerWindowManager, tooltip: DealerTooltipRequest | null): void {
  if (!manager.overlayView) return
  manager.overlay.tooltip = tooltip
  refreshOverlay(manager)
}

export function setOverlayNotice(manager: DealerWindowManager, notice: DealerOverlayNotice | null): void {
  if (!manager.overlayView) return
  manager.overlay.notice = notice
  refreshOverlay(manager)
}

/**
 * Updates the overlay. Must be called after every change of its content. New bubbles become visible once the
 * page has drawn them, removed ones disappear at once.
 */
export async function refreshOverlay(manager: DealerWindowManager): Promise<void> {
  const { overlayView, overlayLoaded, overlay } = manager
  if (!overlayView || !overlayLoaded || overlayView.page.isDestroyed()) return
  fillWindow(manager, overlayView)
  const payload = broadcastOverlayState(manager, overlayView)
  if (!payload) return
  const bubbles = bubblesOf(overlay)
  const isWanted = (seen: Bubble) => bubbles.some(bubble => isDeepStrictEqual(bubble, seen))
  clipToBubbles(overlay, overlayView, overlay.seenBubbles.filter(isWanted))
  await overlayView.page.drawn().catch(() => {})
  if (payload === manager.lastBroadcastedOverlayPayloadJson) clipToBubbles(overlay, overlayView, bubbles)
}

/** Called when the overlay's page can receive messages: sends it the complete state. */
export function takeLoadedOverlay(manager: DealerWindowManager): void {
  manager.overlayLoaded = true
  manager.lastBroadcastedOverlayPayloadJson = ''
  refreshOverlay(manager)
}

/**
 * Sends the overlay's state to its page. Returns the state as JSON, or `null` when the page has it already or
 * can't be reached.
 */
function broadcastOverlayState(manager: DealerWindowManager, { page }: View): string | null {
  const state = overlayStateOf(manager.overlay)
  const payload = JSON.stringify(state)
  if (payload === manager.lastBroadcastedOverlayPayloadJson) return null
  if (!sendEventToPage(page, 'dealerOverlayState', state)) return null
  manager.lastBroadcastedOverlayPayloadJson = payload
  return payload
}

/**
 * Makes the overlay as large as the window. If it were only as large as its bubbles, it would be moved before
 * the page has drawn them for the new position.
 */
function fillWindow(manager: DealerWindowManager, view: View): void {
  const size = manager.shellWindow!.contentSize()
  const bounds = { x: 0, y: 0, ...size }
  if (sameRect(bounds, manager.lastAppliedOverlayBounds)) return
  view.setBounds(bounds)
  manager.nativeOpCounters.overlayBoundsWrites += 1
  manager.lastAppliedOverlayBounds = bounds
}

function clipToBubbles(overlay: OverlayContent, view: View, bubbles: Bubble[]): void {
  overlay.seenBubbles = bubbles
  view.setShape(bubbles.map(({ rect, radius }) => ({ ...rect, radius: { top: radius, bottom: radius } })))
}

/** Returns the position of the workspace page's notice, moved up if it would cover notices of sites. */
function placeOfNotice({ notice, paneNotices }: OverlayContent): Rectangle | null {
  if (!notice) return null
  const { bubbleRect } = notice
  const covered = [...paneNotices.values()].filter(other => overlap(other.bubbleRect, bubbleRect))
  const tops = covered.map(other => other.bubbleRect.y - GAP - bubbleRect.height)
  return { ...bubbleRect, y: Math.min(bubbleRect.y, ...tops) }
}

function bubblesOf(overlay: OverlayContent): Bubble[] {
  const { tooltip, paneNotices } = overlay
  const notice = placeOfNotice(overlay)
  const { tooltip: tooltipRadius, notice: noticeRadius, paneNotice: radius } = CORNER_RADII
  return [
    ...(tooltip ? [{ rect: tooltip.bubbleRect, radius: tooltipRadius }] : []),
    ...(notice ? [{ rect: notice, radius: noticeRadius }] : []),
    ...[...paneNotices.values()].map(({ bubbleRect }) => ({ rect: bubbleRect, radius })),
  ]
}

function overlayStateOf(overlay: OverlayContent): DealerOverlayState {
  const { tooltip, notice, paneNotices } = overlay
  return {
    tooltip: tooltip && {
      content: tooltip.content,
      shortcut: tooltip.shortcut,
      ...cornerOf(tooltip.bubbleRect),
    },
    dragChrome: null,
    notice: notice && { content: notice.content, ...cornerOf(placeOfNotice(overlay)!) },
    paneNotices: [...paneNotices.values()].map(({ bubbleRect, ...notice }) => ({ ...notice, ...bubbleRect })),
  }
}

const cornerOf = ({ x, y }: Rectangle) => ({ x, y })
