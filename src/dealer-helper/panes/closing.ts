// Closes sites, and opens them again where they were.
import type { DealerSourceId } from '#shared/settings/vocabulary'
import { paneAdblock } from '../content-blocking/pane-adblock'
import { broadcastDealerPaneSnapshot, endDragFreeze } from '../drag/pane-snapshots'
import { syncPaneNoticeFor } from '../overlay/pane-notices'
import { reflowWindows, refreshWorkspaceLayout, turnToPane } from '../workspace/arrange'
import { resolveWorkspaceWorkArea } from '../workspace/display'
import { computeWorkspaceLayout } from '../workspace/layout'
import type { DealerWindowManager, RecentlyClosedPane } from '../workspace/window-manager'
import { focusActivePane } from './pane-focus'
import type { DealerPaneGroup } from './pane-group'
import { stopReadyTimeout } from './pane-status'
import { createPaneViews, siteProfile } from './pane-views'
import { stopPaneRecovery } from './recovery'

const MOST_REMEMBERED = 20

export function close(manager: DealerWindowManager, sourceId: DealerSourceId): void {
  const group = manager.findBySourceId(sourceId)
  if (group) closeGroup(manager, group)
}

/** Closes the active pane, or the first one if none is active. Returns false when there is no pane. */
export function closeFocusedPane(manager: DealerWindowManager): boolean {
  const group = manager.findBySourceId(manager.activeSourceId) ?? manager.groups[0]
  if (group) closeGroup(manager, group)
  return !!group
}

function closeGroup(manager: DealerWindowManager, group: DealerPaneGroup): void {
  const { sourceId } = group
  const wasActive = manager.activeSourceId === sourceId
  rememberClosedPane(manager, group)
  removePane(manager, group)
  // That was the last pane: closing the window cleans up the rest.
  if (!manager.groups.length) {
    manager.shellWindow?.close()
    return
  }

  if (wasActive) manager.activeSourceId = manager.groups[0]!.sourceId
  if (manager.expandedSourceId === sourceId) manager.expandedSourceId = null
  endDragOf(manager, sourceId)
  reflowWindows(manager)
  if (wasActive) focusActivePane(manager)
}

/** Removes a pane with its notice and screenshot. The other panes stay where they are. */
export function removePane(manager: DealerWindowManager, group: DealerPaneGroup): void {
  manager.groups = manager.groups.filter(other => other !== group)
  disposeGroupViews(manager, group)
  syncPaneNoticeFor(manager, group.sourceId)
  broadcastDealerPaneSnapshot(manager, group.sourceId, null)
}

/** Ends the drag of a pane that is being closed. The other sites return in place of their screenshots. */
function endDragOf(manager: DealerWindowManager, sourceId: DealerSourceId): void {
  const { drag } = manager
  if (manager.draggingSourceId === sourceId) {
    manager.draggingSourceId = null
    drag.startOrder = null
    drag.coordinator.forget(sourceId)
    drag.perfCollector.endDragRun()
  }
  if (manager.liftedSourceId !== sourceId) return
  manager.liftedSourceId = null
  endDragFreeze(manager)
}

export function disposeGroupViews(_manager: DealerWindowManager, group: DealerPaneGroup): void {
  stopReadyTimeout(group)
  stopPaneRecovery(group)
  if (group.snapshotRefreshTimer) clearTimeout(group.snapshotRefreshTimer)
  group.snapshotRefreshTimer = null
  group.cachedSnapshot = null
  paneAdblock.detach(siteProfile(group.sourceId))
  group.pageView.close()
}

function rememberClosedPane(manager: DealerWindowManager, group: DealerPaneGroup): void {
  const { sourceId, title, query, pageView, destination } = group
  // A pane that hasn't reached its site yet shows another page or none: don't restore that address.
  const url = destination ? '' : pageView.page.url()
  const closed = { sourceId, title, query, url, index: manager.groups.indexOf(group) }
  manager.recentlyClosedPanes = [...manager.recentlyClosedPanes, closed].slice(-MOST_REMEMBERED)
}

/**
 * Reopens the pane that was closed last. If its site is open again, that pane only gets the focus. Returns
 * false when there is no closed pane.
 */
export function restoreClosedPane(manager: DealerWindowManager): boolean {
  const closed = manager.isOpen && manager.recentlyClosedPanes.pop()
  if (!closed) return false
  if (!manager.findBySourceId(closed.sourceId)) reopen(manager, closed)
  turnToPane(manager, closed.sourceId)
  return true
}

function reopen(manager: DealerWindowManager, closed: RecentlyClosedPane): void {
  const { sourceId, title, url: restoreUrl } = closed
  const ids = manager.groups.map(group => group.sourceId)
  const insertionIndex = Math.min(closed.index, ids.length)
  manager.expandedSourceId = null
  manager.layout = computeWorkspaceLayout(
    resolveWorkspaceWorkArea(manager),
    ids.toSpliced(insertionIndex, 0, sourceId),
    null,
  )
  manager.activeSourceId = sourceId
  const query = closed.query || manager.resolveQueryForSource(sourceId)
  const layout = manager.layout.panes[insertionIndex]!
  createPaneViews(manager, sourceId, layout, title, query, { insertionIndex, restoreUrl })
  refreshWorkspaceLayout(manager, true)
  manager.emitDidChange()
}
