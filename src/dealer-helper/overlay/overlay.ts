// The view above all sites. It is cut out to its bubbles, so that clicks beside them reach the sites.
import { isDeepStrictEqual } from 'node:util'
import type { View } from '#desktop/contract'
import type { DealerOverlayNotice, DealerOverlayState, DealerTooltipRequest } from '#shared/dealer/overlay'
import type { Rectangle } from '#shared/geometry'
import { sendEventToPage } from '../../main/base/requests'
import { overlap, sameRect } from '../workspace/rects'
import type { DealerWindowManager } from '../workspace/window-manager'
import type { Bubble, OverlayContent } from './content'

const GAP = 8

/** As the page draws them. */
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

/** After every change of what the overlay shows. A bubble is seen where the page has drawn it, and nowhere else. */
export async function refreshOverlay(manager: DealerWindowManager): Promise<void> {
  const { overlayView, overlayLoaded, overlay } = manager
  if (!overlayView || !overlayLoaded || overlayView.page.isDestroyed()) return
  fillWindow(manager, overlayView)
  const payload = broadcastOverlayState(manager, overlayView)
  if (!payload) return
  const bubbles = bubblesOf(overlay)
  const isWanted = (seen: Bubble) => bubbles.some(bubble => isDeepStrictEqual(bubble, seen))
  cutOut(overlay, overlayView, overlay.seenBubbles.filter(isWanted))
  await overlayView.page.drawn().catch(() => {})
  if (payload === manager.lastBroadcastedOverlayPayloadJson) cutOut(overlay, overlayView, bubbles)
}

/** The overlay's page listens from now on, and has nothing yet. */
export function takeLoadedOverlay(manager: DealerWindowManager): void {
  manager.overlayLoaded = true
  manager.lastBroadcastedOverlayPayloadJson = ''
  refreshOverlay(manager)
}

/** Gives what the page didn't have yet. */
function broadcastOverlayState(manager: DealerWindowManager, { page }: View): string | null {
  const state = overlayStateOf(manager.overlay)
  const payload = JSON.stringify(state)
  if (payload === manager.lastBroadcastedOverlayPayloadJson) return null
  if (!sendEventToPage(page, 'dealerOverlayState', state)) return null
  manager.lastBroadcastedOverlayPayloadJson = payload
  return payload
}

/** Were it only as large as its bubbles, it would be in its new place before the page has drawn them for it. */
function fillWindow(manager: DealerWindowManager, view: View): void {
  const size = manager.shellWindow!.contentSize()
  const bounds = { x: 0, y: 0, ...size }
  if (sameRect(bounds, manager.lastAppliedOverlayBounds)) return
  view.setBounds(bounds)
  manager.nativeOpCounters.overlayBoundsWrites += 1
  manager.lastAppliedOverlayBounds = bounds
}

function cutOut(overlay: OverlayContent, view: View, bubbles: Bubble[]): void {
  overlay.seenBubbles = bubbles
  view.setShape(bubbles.map(({ rect, radius }) => ({ ...rect, radius: { top: radius, bottom: radius } })))
}

/** Above those of the sites that it would cover. */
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
