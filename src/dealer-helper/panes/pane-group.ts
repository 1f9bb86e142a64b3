import type { View } from '#desktop/contract'
import type { DealerPaneStatus } from '#shared/dealer/records'
import type { Rectangle } from '#shared/geometry'
import type { DealerSourceId } from '#shared/settings/vocabulary'
import type { PaneLayout } from '../workspace/layout'

type Timer = ReturnType<typeof setTimeout>

/** Screenshot that replaces a site while panes are dragged. */
export interface PaneSnapshot {
  dataUrl: string
  /** Time of the screenshot, in milliseconds since the epoch. */
  capturedAt: number
  /** Unique number of the screenshot. */
  token: number
}

/** An open site and its pane. Frames are in screen coordinates. */
export interface DealerPaneGroup {
  readonly sourceId: DealerSourceId
  readonly title: string
  /** The last question sent to the site. */
  query: string
  /** True when the pane was reopened at an earlier address. Its question isn't submitted again then. */
  isRestored: boolean
  readonly pageView: View

  status: DealerPaneStatus
  lastError: string | null
  debugUrl: string | null
  /** Last event of the page. While the status is `error`, the event that caused the error. */
  debugEvent: string
  /**
   * State of the page's document.
   * `left`: it still belongs to the previous question, and its events are ignored.
   * `awaited`: a new document is loading, or will be after a crash.
   * `shown`: the new document has arrived.
   * `failed`: the browser shows an error page instead.
   */
  document: 'left' | 'awaited' | 'shown' | 'failed'
  /** Address that the helper wants the page to load. `null` once a document has arrived. */
  destination: string | null
  isLoading: boolean
  canGoBack: boolean
  canGoForward: boolean
  readyTimeout: Timer | null
  recoveryAttempt: number
  recoveryTimer: Timer | null
  /** Reason for a recovery that is postponed until the pane is visible again; `null` without one. */
  postponedRecovery: string | null

  /** Whether the pane is visible: false while another site is expanded. */
  visible: boolean
  /** Positions of the pane and its parts. `null` while the pane is hidden. */
  layout: PaneLayout | null
  /** Where the pane is drawn now, while it slides to `targetFrameBounds`. */
  currentFrameBounds: Rectangle | null
  targetFrameBounds: Rectangle | null
  /** Last position that was given to the site's view, relative to the window. */
  lastAppliedPageBounds: Rectangle | null

  /** True while a screenshot replaces the site during a drag. */
  dragHidden: boolean
  cachedSnapshot: PaneSnapshot | null
  snapshotRefreshTimer: Timer | null
}
