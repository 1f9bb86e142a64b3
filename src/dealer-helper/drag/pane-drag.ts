// Drags a pane by its header: the other panes make room, and after the drop the pane slides into its place.
// The workspace's page draws the pane that follows the pointer.
import type { DealerDragPerfSample } from '#shared/dealer/records'
import type { DealerDragCommit, DealerDragMove } from '#shared/dealer/requests'
import type { Rectangle } from '#shared/geometry'
import type { DealerSourceId } from '#shared/settings/vocabulary'
import { markActivePane } from '../panes/pane-focus'
import type { DealerPaneGroup } from '../panes/pane-group'
import { refreshWorkspaceLayout } from '../workspace/arrange'
import { computeWorkspaceLayout } from '../workspace/layout'
import { toScreenRect } from '../workspace/rects'
import type { DealerWindowManager } from '../workspace/window-manager'
import type { AppliedDragMove } from './coordinator'
import { beginDragFreeze } from './pane-snapshots'
import { preciseNow } from './precise-now'

/**
 * A dragged pane changes places with its neighbour once its middle is more than this distance beyond the
 * neighbour's. For this comparison, the others are laid out as if the dragged pane were gone.
 */
const DROP_INDEX_HYSTERESIS_PX = 20

export function dragStart(manager: DealerWindowManager, sourceId: DealerSourceId): void {
  if (!manager.findBySourceId(sourceId)) return
  const { drag } = manager
  drag.coordinator.forgetPending(sourceId)
  drag.perfCollector.beginDragRun()
  drag.startOrder = manager.groups.map(group => group.sourceId)
  manager.draggingSourceId = sourceId
  manager.liftedSourceId = sourceId
  markActivePane(manager, sourceId)
  refreshWorkspaceLayout(manager, true)
  beginDragFreeze(manager)
  manager.emitDidChange()
}

export function dragMove(manager: DealerWindowManager, move: DealerDragMove): void {
  if (!draggedGroup(manager, move.sourceId)) return
  const received = { ...move, helperReceivedAt: preciseNow() }
  manager.drag.coordinator.enqueueMove(received, newest => runCoordinatedDragMove(manager, newest))
}

export function dragCommit(manager: DealerWindowManager, drop: DealerDragCommit): void {
  const group = draggedGroup(manager, drop.sourceId)
  if (!group) return
  const { finalFrameBounds: frameBounds, lastSeq: seq, ...rest } = drop
  applyMeasured(manager, group, 'commit', { ...rest, frameBounds, seq, helperReceivedAt: preciseNow() })
  manager.drag.coordinator.markApplied(drop.sourceId, seq)
  letGo(manager)
}

export function dragCancel(manager: DealerWindowManager): void {
  const { drag, draggingSourceId } = manager
  if (!draggingSourceId) return
  drag.coordinator.forgetPending(draggingSourceId)
  if (drag.startOrder) reorderGroups(manager, drag.startOrder)
  letGo(manager)
}

/** Ends the drag. The pane stays in `liftedSourceId` until all panes have slid into their places. */
function letGo(manager: DealerWindowManager): void {
  manager.draggingSourceId = null
  manager.drag.startOrder = null
  refreshWorkspaceLayout(manager, false)
  manager.emitDidChange()
  manager.drag.perfCollector.endDragRun()
}

function runCoordinatedDragMove(manager: DealerWindowManager, move: AppliedDragMove): void {
  const group = draggedGroup(manager, move.sourceId)
  if (!group) return
  if (applyMeasured(manager, group, 'move', move)) refreshWorkspaceLayout(manager, false)
  manager.scheduleEmitDidChange()
}

/** Applies a move or drop and measures it. Returns whether the order of the panes has changed. */
function applyMeasured(
  manager: DealerWindowManager,
  group: DealerPaneGroup,
  phase: DealerDragPerfSample['phase'],
  move: AppliedDragMove,
): boolean {
  const { nativeOpCounters, overlayView, lastAppliedOverlayBounds, groups } = manager
  const before = { ...nativeOpCounters }
  const applyStartedAt = preciseNow()
  const reordered = applyDragFrame(manager, group, move.frameBounds)
  manager.drag.perfCollector.record({
    ...move,
    phase,
    applyStartedAt,
    applyEndedAt: preciseNow(),
    pageBoundsIntended: group.lastAppliedPageBounds,
    pageBoundsAfter: manager.readPageBoundsLive(group),
    overlayBoundsIntended: lastAppliedOverlayBounds,
    overlayBoundsAfter: overlayView && !overlayView.page.isDestroyed() ? overlayView.bounds() : null,
    reordered,
    nativePageBoundsWriteCount: nativeOpCounters.pageBoundsWrites - before.pageBoundsWrites,
    nativeRestackCount: nativeOpCounters.nativeRestacks - before.nativeRestacks,
    overlayBoundsWriteCount: nativeOpCounters.overlayBoundsWrites - before.overlayBoundsWrites,
    frozenPaneCount: groups.filter(({ dragHidden }) => dragHidden).length,
  })
  return reordered
}

/** Moves the dragged pane to `frame`. Returns whether the order of the panes has changed. */
function applyDragFrame(manager: DealerWindowManager, group: DealerPaneGroup, frame: Rectangle): boolean {
  const frameBounds = toScreenRect(frame, manager.layout!.bounds)
  const dropIndex = computeDropIndex(manager, group.sourceId, frameBounds, manager.groups.indexOf(group))
  group.currentFrameBounds = frameBounds
  group.targetFrameBounds = { ...frameBounds }
  manager.syncGroupLayout(group)
  return moveGroupToIndex(manager, group, dropIndex)
}

/** Returns the index that a pane gets when its frame is dragged to `frame`, in screen coordinates. */
export function computeDropIndex(
  { layout, groups, expandedSourceId }: DealerWindowManager,
  sourceId: DealerSourceId,
  frame: Rectangle,
  currentIndex: number,
): number {
  // An expanded pane keeps its index: it has no visible neighbour to change places with.
  if (!layout || expandedSourceId) return currentIndex
  const others = groups.map(group => group.sourceId).filter(id => id !== sourceId)
  const middles = computeWorkspaceLayout(layout.bounds, others, null).panes.map(pane =>
    middleOf(pane.frameBounds),
  )
  const middle = middleOf(frame)
  const index = middles.filter(other => other <= middle).length
  const neighbour = middles[index > currentIndex ? currentIndex : currentIndex - 1]
  const isHardlyBeyond = neighbour !== undefined && Math.abs(middle - neighbour) <= DROP_INDEX_HYSTERESIS_PX
  return index !== currentIndex && isHardlyBeyond ? currentIndex : index
}

function moveGroupToIndex(manager: DealerWindowManager, group: DealerPaneGroup, index: number): boolean {
  if (manager.groups[index] === group) return false
  const order = manager.groups.filter(other => other !== group)
  order.splice(index, 0, group)
  manager.groups = order
  return true
}

/** Restores an earlier order of the panes, unless another pane was opened meanwhile. */
function reorderGroups(manager: DealerWindowManager, sourceIds: readonly DealerSourceId[]): void {
  const ordered = sourceIds.flatMap(id => manager.findBySourceId(id) ?? [])
  if (ordered.length === manager.groups.length) manager.groups = ordered
}

function draggedGroup(manager: DealerWindowManager, sourceId: DealerSourceId): DealerPaneGroup | null {
  return manager.layout && manager.draggingSourceId === sourceId ? manager.findBySourceId(sourceId) : null
}

const middleOf = ({ x, width }: Rectangle) => x + width / 2
