import type { Rectangle } from '../geometry'
import type { DealerSourceId } from '../settings/vocabulary'
import type { AppSnapshot } from '../snapshot/records'
import type { DealerPaneAction } from './records'

export interface DealerDragMove {
  sourceId: DealerSourceId
  frameBounds: Rectangle
  seq: number
  rendererSentAt: number
}

export interface DealerDragCommit {
  sourceId: DealerSourceId
  finalFrameBounds: Rectangle
  lastSeq: number
  rendererSentAt: number
}

/**
 * Requests of pages about the parallel search. The workspace's own pages get no snapshot in reply to
 * `dealerPaneAction` and `dealerDragCommit`.
 */
export interface DealerRequests {
  testDealerSearch(query: string): AppSnapshot
  closeDealerWindows(): AppSnapshot | null
  clearDealerSession(sourceId: DealerSourceId): { ok: true } | { ok: false; error: string }
  getDealerLoginStatus(sourceId: DealerSourceId): { loggedIn: boolean }

  expandDealerSource(sourceId: DealerSourceId): AppSnapshot
  collapseDealerWorkspace(): AppSnapshot
  openDealerExternalSource(sourceId: DealerSourceId): void
  closeDealerSource(sourceId: DealerSourceId): AppSnapshot
  dealerPaneAction(request: {
    sourceId: DealerSourceId
    action: DealerPaneAction | 'focus'
  }): AppSnapshot | undefined
  dealerDragCommit(drop: DealerDragCommit): AppSnapshot | undefined
}
