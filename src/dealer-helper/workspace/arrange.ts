// Gives the panes new positions when one is opened, closed, dragged, expanded or collapsed, or when the
// display changes.
import type { DealerSourceId } from '#shared/settings/vocabulary'
import { applyPaneBounds } from '../panes/pane-bounds'
import { setActivePane } from '../panes/pane-focus'
import type { DealerPaneGroup } from '../panes/pane-group'
import { resumePaneRecovery } from '../panes/recovery'
import { settleLiftedPane, startAnimationLoop, stopAnimationLoop } from './animation'
import { resolveWorkspaceWorkArea } from './display'
import { computeWorkspaceLayout, type PaneLayout } from './layout'
import { sameRect } from './rects'
import type { DealerWindowManager } from './window-manager'

/** Computes the layout anew. Panes jump to their places with `snapCurrent`, otherwise they slide there. */
export function refreshWorkspaceLayout(manager: DealerWindowManager, snapCurrent: boolean): void {
  if (!manager.isOpen) return
  const ids = manager.groups.map(({ sourceId }) => sourceId)
  const layout = computeWorkspaceLayout(resolveWorkspaceWorkArea(manager), ids, manager.expandedSourceId)
  manager.layout = layout
  manager.shellWindow?.setBounds(layout.bounds)
  for (const group of manager.groups) {
    const place = layout.panes.find(({ sourceId }) => sourceId === group.sourceId) ?? null
    aimPane(manager, group, place, snapCurrent)
    if (snapCurrent) applyPaneBounds(manager, group)
    if (group.visible) resumePaneRecovery(manager, group)
  }
  if (snapCurrent) {
    stopAnimationLoop(manager)
    // Without an animation a drop has to end here: otherwise the sites would stay behind their screenshots.
    settleLiftedPane(manager)
  } else {
    startAnimationLoop(manager)
  }
}

function aimPane(
  manager: DealerWindowManager,
  group: DealerPaneGroup,
  place: PaneLayout | null,
  snapCurrent: boolean,
): void {
  const isDragged = group.sourceId === manager.draggingSourceId
  group.visible = place !== null
  group.targetFrameBounds = place && isDragged ? group.currentFrameBounds : (place?.frameBounds ?? null)
  if (!place || snapCurrent || !group.currentFrameBounds) group.currentFrameBounds = group.targetFrameBounds
  manager.syncGroupLayout(group)
}

export function reflowWindows(manager: DealerWindowManager): void {
  if (!manager.isOpen) return
  refreshWorkspaceLayout(manager, !manager.draggingSourceId)
  manager.emitDidChange()
}

export function expand(manager: DealerWindowManager, sourceId: DealerSourceId): void {
  if (!manager.findBySourceId(sourceId)) return
  manager.expandedSourceId = sourceId
  reflowWindows(manager)
  setActivePane(manager, sourceId)
}

/**
 * Gives a site the keyboard focus. If another site is expanded, expands this one in its place, since a hidden
 * site can't have the focus.
 */
export function turnToPane(manager: DealerWindowManager, sourceId: DealerSourceId): void {
  if (manager.expandedSourceId) expand(manager, sourceId)
  else setActivePane(manager, sourceId)
}

export function collapse(manager: DealerWindowManager): void {
  if (!manager.expandedSourceId) return
  manager.expandedSourceId = null
  reflowWindows(manager)
}

export function reconcileToCurrentDisplay(manager: DealerWindowManager): void {
  const workArea = resolveWorkspaceWorkArea(manager)
  // The window may be elsewhere than in the layout: GNOME on Wayland ignores `setBounds` during a drag.
  const places = [manager.layout?.bounds, manager.shellWindow?.bounds()]
  const isInPlace = places.every(place => place && sameRect(place, workArea))
  if (!isInPlace) reflowWindows(manager)
}

/** Fits the workspace to its display, after the window's current events are handled. */
export function scheduleDisplayReconcile(manager: DealerWindowManager): void {
  manager.displayReconcileTimer ??= setTimeout(() => {
    manager.displayReconcileTimer = null
    reconcileToCurrentDisplay(manager)
  })
}

export function clearDisplayReconcileTimer(manager: DealerWindowManager): void {
  if (manager.displayReconcileTimer) clearTimeout(manager.displayReconcileTimer)
  manager.displayReconcileTimer = null
}
