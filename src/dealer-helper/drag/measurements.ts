/*
 * Collects a sample for each applied step of a drag and sums up one drag in a report with a
 * verdict. A run has to be started before samples count; ending it keeps its id, so that the
 * report can still be read afterwards. Samples of several runs share one list and are told apart
 * by their run id. The drift figures compare where the page and the overlay were meant to be with
 * where they really were.
 */
import type { DealerDragPerfReport, DealerDragPerfSample } from '#shared/dealer/records'
import type { Rectangle } from '#shared/geometry'
import type { DealerSourceId } from '#shared/settings/vocabulary'
import type { DragCoordinatorMetrics } from './coordinator'

/**
 * What the caller measures. `record` adds the run id and derives both durations from the time
 * stamps.
 */
export type DragPerfSampleInput = Omit<
  DealerDragPerfSample,
  'dragRunId' | 'applyDurationMs' | 'inputToApplyMs'
>

/**
 * Across all runs together. Beyond that the oldest samples go first, so a very long drag is
 * reported by its latest 2000.
 */
const KEPT_SAMPLES = 2000
const FINAL_COMMIT_DRIFT_BUDGET_PX = 1
const MAX_PAGE_OVERLAY_DRIFT_BUDGET_PX = 2

/** Measures how fast and how exactly the panes follow a drag. */
export class DragPerfCollector {
  /** Time within which 95% of the moves, the drop included, have to be applied for a drag to pass. */
  p95ApplyBudgetMs = 4

  #samples: DealerDragPerfSample[] = []
  #currentDragRunId: string | null = null
  #completedDragRunId: string | null = null
  /**
   * Highest number recorded for each site in the current run, against which later samples are
   * checked for order.
   */
  #lastRecordedSeqBySource = new Map<DealerSourceId, number>()
  #staleMoveAppliedCount = 0

  beginDragRun(): string {
    // The text of a random fraction starts with "0.", which the slice skips. A short fraction can
    // leave fewer than six characters, hence the padding.
    const ending = Math.random().toString(36).slice(2, 8).padEnd(6, '0')
    this.#forgetOrder()
    this.#currentDragRunId = `drag-${Date.now()}-${ending}`
    return this.#currentDragRunId
  }

  endDragRun(): void {
    // Ending twice, or without a run, keeps the id of the last completed run.
    this.#completedDragRunId = this.#currentDragRunId ?? this.#completedDragRunId
    this.#currentDragRunId = null
  }

  record(input: DragPerfSampleInput): void {
    if (!this.#currentDragRunId) return
    const { sourceId, seq, applyStartedAt, applyEndedAt, rendererSentAt } = input
    // An equal number is in order: a drop carries the number of the last move. A smaller one
    // leaves the stored maximum as it is, so after 2, both 1 and another 1 are counted.
    if (seq < (this.#lastRecordedSeqBySource.get(sourceId) ?? 0)) this.#staleMoveAppliedCount += 1
    else this.#lastRecordedSeqBySource.set(sourceId, seq)
    // The copy includes the rectangles, so that a caller who changes them later doesn't alter the
    // measurement.
    this.#samples.push({
      ...structuredClone(input),
      dragRunId: this.#currentDragRunId,
      applyDurationMs: Math.max(0, applyEndedAt - applyStartedAt),
      inputToApplyMs: Math.max(0, applyEndedAt - rendererSentAt),
    })
    if (this.#samples.length > KEPT_SAMPLES) this.#samples.shift()
  }

  clear(): void {
    this.#samples = []
    this.#currentDragRunId = null
    this.#completedDragRunId = null
    this.#forgetOrder()
  }

  /** Reports on the current drag, or on the last one when no pane is being dragged. */
  getReport({ staleMovesDropped, coalescedMoves }: DragCoordinatorMetrics): DealerDragPerfReport {
    const dragRunId = this.#currentDragRunId ?? this.#completedDragRunId
    // Before the first run and after `clear` the id is null, which no sample has. The report is
    // then empty and not passed.
    const samples = this.#samples.filter(sample => sample.dragRunId === dragRunId)
    const countOf = (phase: DealerDragPerfSample['phase']) =>
      samples.filter(sample => sample.phase === phase).length
    const sumOf = (count: 'nativePageBoundsWriteCount' | 'nativeRestackCount' | 'overlayBoundsWriteCount') =>
      samples.reduce((sum, sample) => sum + sample[count], 0)
    const applyDurations = samples.map(sample => sample.applyDurationMs)
    const inputToApply = samples.map(sample => sample.inputToApplyMs)
    // A drag that is still running or was cancelled has no drop, and its final drift counts as 0.
    const drop = samples.findLast(sample => sample.phase === 'commit')
    const finalCommitDriftPx = drop ? pageDrift(drop) : 0
    // The leading 0 keeps the maximum from becoming -Infinity when there are no samples.
    const maxPageOverlayDriftPx = Math.max(
      0,
      ...samples.flatMap(each => [pageDrift(each), overlayDrift(each)]),
    )
    const p95ApplyDurationMs = percentile(applyDurations, 0.95)
    return {
      dragRunId,
      sampleCount: samples.length,
      moveAppliedCount: countOf('move'),
      commitAppliedCount: countOf('commit'),
      settleAppliedCount: countOf('settle'),
      staleMoveDroppedCount: staleMovesDropped,
      staleMoveAppliedCount: this.#staleMoveAppliedCount,
      coalescedMoveCount: coalescedMoves,
      reorderCount: samples.filter(sample => sample.reordered).length,
      p50ApplyDurationMs: percentile(applyDurations, 0.5),
      p95ApplyDurationMs,
      p99ApplyDurationMs: percentile(applyDurations, 0.99),
      p50InputToApplyMs: percentile(inputToApply, 0.5),
      p95InputToApplyMs: percentile(inputToApply, 0.95),
      p99InputToApplyMs: percentile(inputToApply, 0.99),
      finalCommitDriftPx,
      maxPageOverlayDriftPx,
      nativePageBoundsWriteCount: sumOf('nativePageBoundsWriteCount'),
      nativeRestackCount: sumOf('nativeRestackCount'),
      overlayBoundsWriteCount: sumOf('overlayBoundsWriteCount'),
      frozenPaneCount: Math.max(0, ...samples.map(sample => sample.frozenPaneCount)),
      passed:
        samples.length > 0 &&
        this.#staleMoveAppliedCount === 0 &&
        maxPageOverlayDriftPx <= MAX_PAGE_OVERLAY_DRIFT_BUDGET_PX &&
        finalCommitDriftPx <= FINAL_COMMIT_DRIFT_BUDGET_PX &&
        p95ApplyDurationMs <= this.p95ApplyBudgetMs,
    }
  }

  #forgetOrder(): void {
    this.#lastRecordedSeqBySource.clear()
    this.#staleMoveAppliedCount = 0
  }
}

/**
 * Takes an existing value and rounds its index down: of 10 values, a share of 0.95 gives index 8,
 * the ninth smallest. With two or more values, the largest is thus never chosen for a share below
 * 1. Without values the index is -1 and the result 0.
 */
function percentile(values: readonly number[], share: number): number {
  return values.toSorted((one, other) => one - other)[Math.floor((values.length - 1) * share)] ?? 0
}

const pageDrift = (sample: DealerDragPerfSample) =>
  rectDrift(sample.pageBoundsIntended, sample.pageBoundsAfter)

const overlayDrift = (sample: DealerDragPerfSample) =>
  rectDrift(sample.overlayBoundsIntended, sample.overlayBoundsAfter)

/** Returns the largest distance between an edge of `intended` and the same edge of `real`. */
function rectDrift(intended: Rectangle | null, real: Rectangle | null): number {
  // Nothing to compare, such as when there is no overlay, counts as exact.
  if (!intended || !real) return 0
  // Comparing edges catches shifts that add up: if `x` and `width` are both 1 px too large, the
  // right edge is off by 2.
  return Math.max(
    Math.abs(intended.x - real.x),
    Math.abs(intended.y - real.y),
    Math.abs(intended.x + intended.width - real.x - real.width),
    Math.abs(intended.y + intended.height - real.y - real.height),
  )
}
