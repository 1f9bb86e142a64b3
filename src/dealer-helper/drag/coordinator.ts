import type { DealerDragMove } from '#shared/dealer/requests'
import type { DealerSourceId } from '#shared/settings/vocabulary'

export interface AppliedDragMove extends DealerDragMove {
  /** Time at which the helper received this move of a pane, from `preciseNow`. */
  helperReceivedAt: number
}

export interface DragCoordinatorMetrics {
  enqueuedMoves: number
  appliedMoves: number
  staleMovesDropped: number
  coalescedMoves: number
  lastSeqBySource: Map<DealerSourceId, number>
}

interface PendingMove {
  move: AppliedDragMove
  apply: (move: AppliedDragMove) => void
}

/**
 * Applies the moves of dragged panes in order. Of several moves that arrive together, only the newest counts.
 */
export class DragCoordinator {
  #pendingMoveBySource = new Map<DealerSourceId, PendingMove>()
  #tick: NodeJS.Immediate | null = null
  #metrics = noMovesYet()

  enqueueMove(move: AppliedDragMove, apply: PendingMove['apply']): void {
    this.#metrics.enqueuedMoves += 1
    if (move.seq <= this.#lastSeqOf(move.sourceId)) {
      this.#metrics.staleMovesDropped += 1
      return
    }
    if (this.#pendingMoveBySource.has(move.sourceId)) this.#metrics.coalescedMoves += 1
    this.#pendingMoveBySource.set(move.sourceId, { move, apply })
    this.#tick ??= setImmediate(() => this.flushPendingNow())
  }

  flushPendingNow(): void {
    this.#cancelTick()
    const pending = [...this.#pendingMoveBySource.values()]
    this.#pendingMoveBySource.clear()
    for (const { move, apply } of pending) {
      this.#metrics.lastSeqBySource.set(move.sourceId, move.seq)
      this.#metrics.appliedMoves += 1
      apply(move)
    }
  }

  /** Called when a pane is dropped, which is applied at once: older moves are ignored from then on. */
  markApplied(sourceId: DealerSourceId, seq: number): void {
    if (seq > this.#lastSeqOf(sourceId)) this.#metrics.lastSeqBySource.set(sourceId, seq)
    const pending = this.#pendingMoveBySource.get(sourceId)
    if (!pending || pending.move.seq > seq) return
    this.forgetPending(sourceId)
    this.#metrics.coalescedMoves += 1
  }

  forgetPending(sourceId: DealerSourceId): void {
    this.#pendingMoveBySource.delete(sourceId)
  }

  /** Forgets the moves of a closed pane, so that a new pane of its site can number them from the start. */
  forget(sourceId: DealerSourceId): void {
    this.forgetPending(sourceId)
    this.#metrics.lastSeqBySource.delete(sourceId)
  }

  reset(): void {
    this.#cancelTick()
    this.#pendingMoveBySource.clear()
    this.#metrics = noMovesYet()
  }

  getMetrics(): DragCoordinatorMetrics {
    return { ...this.#metrics, lastSeqBySource: new Map(this.#metrics.lastSeqBySource) }
  }

  #lastSeqOf(sourceId: DealerSourceId): number {
    return this.#metrics.lastSeqBySource.get(sourceId) ?? -1
  }

  #cancelTick(): void {
    if (this.#tick) clearImmediate(this.#tick)
    this.#tick = null
  }
}

const noMovesYet = (): DragCoordinatorMetrics => ({
  enqueuedMoves: 0,
  appliedMoves: 0,
  staleMovesDropped: 0,
  coalescedMoves: 0,
  lastSeqBySource: new Map(),
})
