import type { Rectangle } from '../geometry'
import type { DealerSourceId } from '../settings/vocabulary'

// What the workspace's page asks the overlay above the outside sites to show.

export interface DealerTooltipRequest {
  bubbleRect: Rectangle
  content: string
  /** Names of the keys in the shortcut that the tooltip shows. */
  shortcut: string[]
}

export interface DealerOverlayNotice {
  bubbleRect: Rectangle
  content: string
}

// What the overlay's page draws, in its own coordinates.

export type PaneNoticeTone = 'info' | 'recovery' | 'error'

export interface DealerOverlayState {
  tooltip: { content: string; shortcut: string[]; x: number; y: number } | null
  /** Header of a dragged pane. Always `null`: the workspace's page draws the whole pane. */
  dragChrome: {
    title: string
    canGoBack: boolean
    canGoForward: boolean
    isExpanded: boolean
    insetTop: number
    insetRight: number
    insetBottom: number
    insetLeft: number
  } | null
  notice: { content: string; x: number; y: number } | null
  paneNotices: {
    sourceId: DealerSourceId
    message: string
    tone: PaneNoticeTone
    action: { id: string; label: string } | null
    x: number
    y: number
    width: number
    height: number
  }[]
}

/** Screenshot that replaces a site while panes are dragged. `dataUrl` is `null` to remove it. */
export interface DealerPaneSnapshotMessage {
  sourceId: DealerSourceId
  dataUrl: string | null
  token: number | null
}
