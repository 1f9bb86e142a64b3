// Panes slide to new places while one of them is dragged, and after the drag.
import type { Rectangle } from '#shared/geometry'
import { endDragFreezeOncePainted } from '../drag/pane-snapshots'
import { applyPaneBounds } from '../panes/pane-bounds'
import { sameRect } from './rects'
import type { DealerWindowManager } from './window-manager'

const TICK_MS = 16
/** Share of the remaining distance that a sliding pane moves with each tick. */
const SHARE_PER_TICK = 0.28

export function startAnimationLoop(manager: DealerWindowManager): void {
  if (manager.groups.length) manager.animationTimer ??= setInterval(() => advanceAnimations(manager), TICK_MS)
}

export function stopAnimationLoop(manager: DealerWindowManager): void {
  if (manager.animationTimer) clearInterval(manager.animationTimer)
  manager.animationTimer = null
}

export function advanceAnimations(manager: DealerWindowManager): void {
  let hasMoved = false
  for (const group of manager.groups) {
    const { currentFrameBounds: current, targetFrameBounds: target } = group
    const isOnItsWay = current && target && !sameRect(current, target)
    if (!isOnItsWay || group.sourceId === manager.draggingSourceId) continue
    hasMoved = true
    group.currentFrameBounds = approachRect(current, target)
    manager.syncGroupLayout(group)
    applyPaneBounds(manager, group)
  }
  const hasSettled = !hasMoved && settleLiftedPane(manager)
  if (hasMoved || hasSettled) manager.emitDidChange()
  if (!hasMoved) stopAnimationLoop(manager)
}

/**
 * Ends a drop once all panes are in their places, so that the sites replace their screenshots. Returns false
 * when no pane was dropped.
 */
export function settleLiftedPane(manager: DealerWindowManager): boolean {
  if (!manager.liftedSourceId || manager.draggingSourceId) return false
  manager.liftedSourceId = null
  manager.settleHandoffToken += 1
  endDragFreezeOncePainted(manager)
  return true
}

function approachRect(current: Rectangle, target: Rectangle): Rectangle {
  return {
    x: approachValue(current.x, target.x),
    y: approachValue(current.y, target.y),
    width: approachValue(current.width, target.width),
    height: approachValue(current.height, target.height),
  }
}

function approachValue(current: number, target: number): number {
  const distance = target - current
  if (Math.abs(distance) <= 1) return target
  const next = Math.round(current + distance * SHARE_PER_TICK)
  return next === current ? current + Math.sign(distance) : next
}
