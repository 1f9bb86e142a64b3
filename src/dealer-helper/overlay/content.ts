import type { DealerOverlayNotice, DealerTooltipRequest, PaneNoticeTone } from '#shared/dealer/overlay'
import type { Rectangle } from '#shared/geometry'
import type { DealerSourceId } from '#shared/settings/vocabulary'

/** Notice about the state of a site, such as a failed load, with its position in the workspace's window. */
export interface PaneNotice {
  sourceId: DealerSourceId
  bubbleRect: Rectangle
  message: string
  tone: PaneNoticeTone
  action: { id: string; label: string } | null
}

export interface Bubble {
  rect: Rectangle
  radius: number
}

/** Content of the overlay above the sites. Positions are relative to the workspace's window. */
export class OverlayContent {
  tooltip: DealerTooltipRequest | null = null
  notice: DealerOverlayNotice | null = null
  readonly paneNotices = new Map<DealerSourceId, PaneNotice>()
  /** Bubbles with a tooltip or notice that are visible now. */
  seenBubbles: Bubble[] = []
}
