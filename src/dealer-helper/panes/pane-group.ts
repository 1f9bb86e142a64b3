import type { View } from '#desktop/contract'
import type { DealerPaneStatus } from '#shared/dealer/records'
import type { Rectangle } from '#shared/geometry'
import type { DealerSourceId } from '#shared/settings/vocabulary'
import type { PaneLayout } from '../workspace/layout'

type Timer = ReturnType<typeof setTimeout>

/** A picture of a site that stands in for it while panes are dragged. */
export interface PaneSnapshot {
  dataUrl: string
  /** In milliseconds since the epoch. */
  capturedAt: number
  /** No two pictures have the same one. */
  token: number
}

/** One open site. Frames are in coordinates of the screen. */
export interface DealerPaneGroup {
  readonly sourceId: DealerSourceId
  readonly title: string
  /** What it was asked last. */
  query: string
  /** Its question has been asked before: it only shows again what it showed. */
  isRestored: boolean
  readonly pageView: View

  status: DealerPaneStatus
  lastError: string | null
  debugUrl: string | null
  /** The last thing that happened to the page; of a site that is in trouble, the trouble. */
  debugEvent: string
  /**
   * `left`: it still answers the question before, and nothing that it tells counts any more. `failed`: the page shows the
   * browser's word that it could not be loaded.
   */
  document: 'left' | 'awaited' | 'shown' | 'failed'
  /** Where its question leads, until it has arrived there. */
  destination: string | null
  isLoading: boolean
  canGoBack: boolean
  canGoForward: boolean
  readyTimeout: Timer | null
  recoveryAttempt: number
  recoveryTimer: Timer | null
  /** Why it is to be recovered as soon as it is seen again. */
  postponedRecovery: string | null

  /** False while another site is enlarged. */
  visible: boolean
  /** Null while it has no place. */
  layout: PaneLayout | null
  /** Where it is drawn now, on its way to the target. */
  currentFrameBounds: Rectangle | null
  targetFrameBounds: Rectangle | null
  /** The part for the site as it was last placed, within the window. */
  lastAppliedPageBounds: Rectangle | null

  /** Its picture stands in for it. */
  dragHidden: boolean
  cachedSnapshot: PaneSnapshot | null
  snapshotRefreshTimer: Timer | null
}
