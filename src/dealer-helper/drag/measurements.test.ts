/*
 * Feeds made-up samples to the collector and checks the verdict and the figures of its report.
 * Samples are recorded between the start and the end of a run, because the collector ignores them
 * outside of one. The coordinator's counts come from an unused coordinator and are zero.
 */
import { expect, test } from 'vitest'
import { DragCoordinator } from './coordinator'
import { DragPerfCollector, type DragPerfSampleInput } from './measurements'

const noMoves = new DragCoordinator().getMetrics()

const place = { x: 24, y: 116, width: 306, height: 556 }

/**
 * `took` sets the duration of the apply step. The renderer sent the move 10 ms before that step
 * began, so the time from input to apply is `took` + 10.
 */
const sampleOf = (change: Partial<DragPerfSampleInput> & { took?: number }): DragPerfSampleInput => ({
  sourceId: 'google',
  seq: 1,
  phase: 'move',
  rendererSentAt: 990,
  helperReceivedAt: 998,
  applyStartedAt: 1000,
  applyEndedAt: 1000 + (change.took ?? 1),
  frameBounds: place,
  pageBoundsIntended: place,
  pageBoundsAfter: place,
  overlayBoundsIntended: null,
  overlayBoundsAfter: null,
  reordered: false,
  nativePageBoundsWriteCount: 1,
  nativeRestackCount: 0,
  overlayBoundsWriteCount: 0,
  frozenPaneCount: 3,
  ...change,
})

function reportOf(changes: Parameters<typeof sampleOf>[0][], collector = new DragPerfCollector()) {
  collector.beginDragRun()
  changes.forEach((change, index) => void collector.record(sampleOf({ seq: index, ...change })))
  collector.endDragRun()
  return collector.getReport(noMoves)
}

/**
 * Its right edge is 2 px off: exactly the limit for a moving page, but above the 1 px allowed for
 * a drop.
 */
const wide = { ...place, width: place.width + 2 }

// Of three samples, the 95th percentile is the middle one, so it takes two slow moves to fail the
// second case.
test.each<[string, boolean, Parameters<typeof sampleOf>[0][]]>([
  ['fast moves and an exact drop pass', true, [{ took: 4 }, { phase: 'commit' }]],
  ['a slow one in two does not', false, [{ took: 4.5 }, { took: 4.5 }, { phase: 'commit' }]],
  ['a moving page may be 2 px beside its place', true, [{ pageBoundsAfter: wide }, { phase: 'commit' }]],
  ['a dropped one may not', false, [{ phase: 'commit', pageBoundsAfter: wide }]],
  ['an older move after a newer one fails', false, [{ seq: 2 }, { seq: 1 }]],
  ['no drag is no success', false, []],
])('%s', (_, passed, changes) => expect(reportOf(changes).passed).toBe(passed))

test('a report is about the last drag alone', () => {
  const collector = new DragPerfCollector()
  expect(collector.getReport(noMoves)).toMatchObject({ dragRunId: null, sampleCount: 0 })
  reportOf([{ took: 50 }, { took: 60 }], collector)
  // The durations run from 10 down to 1, so a report that forgot to sort would be wrong. Sorted,
  // index 4 holds the median 5 and index 8 holds 9 for both upper percentiles, which gives 9 + 10
  // = 19 from input to apply.
  const slowToFast = Array.from({ length: 10 }, (_, index) => ({ took: 10 - index, reordered: index > 7 }))
  expect(reportOf(slowToFast, collector)).toMatchObject({
    dragRunId: expect.stringMatching(/^drag-\d+-[0-9a-z]{6}$/),
    sampleCount: 10,
    reorderCount: 2,
    p50ApplyDurationMs: 5,
    p95ApplyDurationMs: 9,
    p99InputToApplyMs: 19,
    nativePageBoundsWriteCount: 10,
    frozenPaneCount: 3,
  })
})
