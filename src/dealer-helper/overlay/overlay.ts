// The view above all sites. It is cut out to its bubbles, so that clicks beside them reach the sites.
import type { View } from '#desktop/contract'
import type { DealerOverlayNotice, DealerOverlayState, DealerTooltipRequest } from '#shared/dealer/overlay'
import type { Point, Rectangle } from '#shared/geometry'
import { sendEventToPage } from '../../main/base/requests'
import { roundedOutline } from '../../main/base/windows/outline'
import { relativeRect, sameRect } from '../workspace/rects'
import type { DealerWindowManager } from '../workspace/window-manager'
import { OverlayContent } from './content'
import { clampOverlayRectToShell, overlayUnionOrigin, unionRects } from './geometry'

/** As the page draws them. */
const CORNER_RADII = { tooltip: 7, notice: 18, paneNotice: 12 }
const NOWHERE: Rectangle = { x: 0, y: 0, width: 0, height: 0 }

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

export function clearOverlay(manager: DealerWindowManager): void {
  manager.overlay = new OverlayContent()
  refreshOverlay(manager)
}

/** After every change of what the overlay shows. */
export function refreshOverlay(manager: DealerWindowManager): void {
  updateCombinedOverlayGeometry(manager)
  broadcastOverlayState(manager)
}

export function updateCombinedOverlayGeometry(manager: DealerWindowManager): void {
  const { overlayView, overlay } = manager
  if (!overlayView || overlayView.page.isDestroyed()) return
  const bubbles = bubblesOf(overlay)
  if (!bubbles.length) {
    overlayView.hide()
    placeOverlay(manager, overlayView, NOWHERE)
    return
  }
  const rects = bubbles.map(({ rect }) => rect)
  placeOverlay(manager, overlayView, clampOverlayRectToShell(manager, unionRects(rects)))
  const origin = overlayUnionOrigin(rects)
  overlayView.setShape(
    bubbles.flatMap(({ rect, radius }) =>
      roundedOutline(relativeRect(rect, origin), { top: radius, bottom: radius }),
    ),
  )
  if (manager.overlayLoaded) overlayView.show()
}

/** The overlay's page listens from now on, and has nothing yet. */
export function takeLoadedOverlay(manager: DealerWindowManager): void {
  manager.overlayLoaded = true
  manager.lastBroadcastedOverlayPayloadJson = ''
  refreshOverlay(manager)
}

/** The page gets what it doesn't have yet. */
export function broadcastOverlayState(manager: DealerWindowManager): void {
  const { overlayView } = manager
  if (!overlayView) return
  const state = overlayStateOf(manager.overlay)
  const payload = JSON.stringify(state)
  if (payload === manager.lastBroadcastedOverlayPayloadJson) return
  if (sendEventToPage(overlayView.page, 'dealerOverlayState', state)) {
    manager.lastBroadcastedOverlayPayloadJson = payload
  }
}

function placeOverlay(manager: DealerWindowManager, view: View, bounds: Rectangle): void {
  if (sameRect(bounds, manager.lastAppliedOverlayBounds)) return
  view.setBounds(bounds)
  manager.nativeOpCounters.overlayBoundsWrites += 1
  manager.lastAppliedOverlayBounds = bounds
}

function bubblesOf({ tooltip, notice, paneNotices }: OverlayContent): { rect: Rectangle; radius: number }[] {
  const { tooltip: tooltipRadius, notice: noticeRadius, paneNotice: radius } = CORNER_RADII
  return [
    ...(tooltip ? [{ rect: tooltip.bubbleRect, radius: tooltipRadius }] : []),
    ...(notice ? [{ rect: notice.bubbleRect, radius: noticeRadius }] : []),
    ...[...paneNotices.values()].map(({ bubbleRect }) => ({ rect: bubbleRect, radius })),
  ]
}

function overlayStateOf(content: OverlayContent): DealerOverlayState {
  const { tooltip, notice, paneNotices } = content
  const origin = overlayUnionOrigin(bubblesOf(content).map(({ rect }) => rect))
  return {
    tooltip: tooltip && {
      content: tooltip.content,
      shortcut: tooltip.shortcut,
      ...cornerOf(tooltip.bubbleRect, origin),
    },
    dragChrome: null,
    notice: notice && { content: notice.content, ...cornerOf(notice.bubbleRect, origin) },
    paneNotices: [...paneNotices.values()].map(({ bubbleRect, ...notice }) => ({
      ...notice,
      ...relativeRect(bubbleRect, origin),
    })),
  }
}

function cornerOf(rect: Rectangle, origin: Point): Point {
  const { x, y } = relativeRect(rect, origin)
  return { x, y }
}
