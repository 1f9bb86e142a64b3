// For developers and automated tests: simulates a drag, and reports how fast and exactly the panes followed.
import { setImmediate, setTimeout } from 'node:timers/promises'
import type { Size } from '#desktop/contract'
import type { DealerDragPerfReport } from '#shared/dealer/records'
import type { Point } from '#shared/geometry'
import type { DealerSourceId } from '#shared/settings/vocabulary'
import type { DealerWindowManager } from '../workspace/window-manager'
import { dragCancel, dragCommit, dragMove, dragStart } from './pane-drag'
import { preciseNow } from './precise-now'

const MOVE_PAUSE_MS = 2

export interface SimulatedDrag {
  sourceId: DealerSourceId
  /** Positions of the pane's top left corner during the drag, relative to the workspace. */
  points: Point[]
  paneSize: Size
  /** True to drop the pane at the end, false to cancel the drag. */
  commit: boolean
}

export async function simulateDragForPerf(
  manager: DealerWindowManager,
  { sourceId, points, paneSize, commit }: SimulatedDrag,
): Promise<{ ok: boolean; appliedMoves: number }> {
  const last = points.at(-1)
  if (!manager.findBySourceId(sourceId) || !last) return { ok: false, appliedMoves: 0 }
  const { coordinator } = manager.drag
  dragStart(manager, sourceId)
  let seq = coordinator.getMetrics().lastSeqBySource.get(sourceId) ?? 0
  for (const point of points) {
    seq += 1
    dragMove(manager, { sourceId, frameBounds: { ...point, ...paneSize }, seq, rendererSentAt: preciseNow() })
    await setImmediate()
    await setTimeout(MOVE_PAUSE_MS)
  }
  coordinator.flushPendingNow()
  const finalFrameBounds = { ...last, ...paneSize }
  if (commit) dragCommit(manager, { sourceId, finalFrameBounds, lastSeq: seq, rendererSentAt: preciseNow() })
  else dragCancel(manager)
  return { ok: true, appliedMoves: points.length }
}

export function getDragPerfReport({ drag }: DealerWindowManager): DealerDragPerfReport {
  return drag.perfCollector.getReport(drag.coordinator.getMetrics())
}

export function clearDragPerf({ drag }: DealerWindowManager): void {
  drag.perfCollector.clear()
  drag.coordinator.reset()
}
