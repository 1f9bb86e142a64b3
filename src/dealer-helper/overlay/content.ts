import type { DealerOverlayNotice, DealerTooltipRequest, PaneNoticeTone } from '#shared/dealer/overlay'
import type { Rectangle } from '#shared/geometry'
import type { DealerSourceId } from '#shared/settings/vocabulary'

/** What is the matter with a site, at its place in the workspace's window. */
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

/** What is to be read above the sites. Places are those in the workspace's window. */
export class OverlayContent {
  tooltip: DealerTooltipRequest | null = null
  notice: DealerOverlayNotice | null = null
  readonly paneNotices = new Map<DealerSourceId, PaneNotice>()
  /** As the user sees them now. */
  seenBubbles: Bubble[] = []
}
