/*
 * Drags panes through a sample workspace of three sites and checks their order, their final places
 * and the measurements. Fake time drives both the immediate that applies a queued move and the
 * slide after a drop. The simulated drag runs in real time instead.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { Rectangle } from '#shared/geometry'
import { openSampleWorkspace } from '../testing/sample-workspace'
import { collapse, expand } from '../workspace/arrange'
import { computeDropIndex, dragCancel, dragCommit, dragMove, dragStart } from './pane-drag'
import { clearDragPerf, getDragPerfReport, simulateDragForPerf } from './perf-runs'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

function openThree() {
  const workspace = openSampleWorkspace('google', 'kimi', 'qwen')
  const { manager } = workspace
  // Shared by `pull` and `drop`, so a drop reports the number of the latest move, as `lastSeq`
  // requires.
  let seq = 0
  // Half of the width of 306 is 153, so the frame's middle lies at `middle`.
  const frameAt = (middle: number): Rectangle => ({ x: middle - 153, y: 80, width: 306, height: 592 })
  return {
    ...workspace,
    async pull(middle: number) {
      seq += 1
      dragMove(manager, { sourceId: 'google', frameBounds: frameAt(middle), seq, rendererSentAt: Date.now() })
      // Lets the coordinator's immediate run; until then the move is only queued.
      await vi.advanceTimersByTimeAsync(1)
    },
    drop: (middle: number) =>
      dragCommit(manager, {
        sourceId: 'google',
        finalFrameBounds: frameAt(middle),
        lastSeq: seq,
        rendererSentAt: Date.now(),
      }),
  }
}

// With the dragged pane taken out, the middles of the others lie at about 258 and 742. A change of
// places needs more than 20 px beyond them, so it happens between 278 and 279 on the way right,
// and between 722 and 721 on the way left.
test.each([
  ['google', 0, 278, 0],
  ['google', 0, 279, 1],
  ['google', 0, 763, 2],
  ['qwen', 2, 722, 2],
  ['qwen', 2, 721, 1],
] as const)(
  '%s from place %d, dragged until its middle is at %d, gets place %d',
  (sourceId, place, middle, newPlace) => {
    const { manager } = openSampleWorkspace('google', 'kimi', 'qwen')
    const frame = { x: middle - 150, y: 105, width: 300, height: 592 }
    expect(computeDropIndex(manager, sourceId, frame, place)).toBe(newPlace)
  },
)

test('a dragged pane makes the others slide, and settles where it was dropped', async () => {
  const { manager, order, group, pull, drop, view } = openThree()
  dragStart(manager, 'google')
  await pull(300)
  expect(order()).toEqual(['kimi', 'google', 'qwen'])
  drop(800)
  expect(order()).toEqual(['kimi', 'qwen', 'google'])
  // The drag is over, but the pane stays lifted until the slide has ended.
  expect(manager).toMatchObject({ draggingSourceId: null, liftedSourceId: 'google', settleHandoffToken: 0 })
  // The pane is still where it was dropped: 800 - 153 = 647.
  expect(group('google').currentFrameBounds).toMatchObject({ x: 647 })
  await vi.advanceTimersByTimeAsync(1000)
  expect(manager).toMatchObject({ liftedSourceId: null, settleHandoffToken: 1 })
  expect(['kimi', 'qwen', 'google'].map(id => view(id as 'google').bounds().x)).toEqual([24, 346, 669])
  // One change of order came from the move to 300, the other from the drop itself.
  expect(getDragPerfReport(manager)).toMatchObject({ commitAppliedCount: 1, reorderCount: 2, passed: true })
})

test('a cancelled drag restores the order of the panes', async () => {
  const { manager, order, pull, view } = openThree()
  dragStart(manager, 'google')
  await pull(300)
  await pull(900)
  dragCancel(manager)
  // Arrives after the cancellation, when no pane is being dragged, and must not change the order
  // again.
  await pull(900)
  expect(order()).toEqual(['google', 'kimi', 'qwen'])
  await vi.advanceTimersByTimeAsync(1000)
  expect(manager.liftedSourceId).toBeNull()
  expect(view('google').bounds().x).toBe(24)
})

test('an expanded pane that is dragged keeps its place among the hidden panes', async () => {
  const { manager, order, pull, drop } = openThree()
  manager.groups.reverse()
  expand(manager, 'google')
  dragStart(manager, 'google')
  // If no pane were expanded, a middle at 500 would lie between the other two and bring the pane
  // to index 1.
  await pull(500)
  drop(500)
  collapse(manager)
  expect(order()).toEqual(['qwen', 'kimi', 'google'])
})

test('a simulated drag moves panes like a drag by the user', async () => {
  const { manager, order } = openThree()
  const points = Array.from({ length: 10 }, (_, index) => ({ x: 24 + 60 * index, y: 80 }))
  const request = { sourceId: 'google', points, paneSize: { width: 306, height: 592 } } as const
  // The simulation is awaited as a whole, which leaves the test no moment to advance fake time.
  vi.useRealTimers()
  await expect(simulateDragForPerf(manager, { ...request, commit: false })).resolves.toEqual({
    ok: true,
    appliedMoves: 10,
  })
  expect(order()).toEqual(['google', 'kimi', 'qwen'])
  await simulateDragForPerf(manager, { ...request, commit: true })
  // The last point puts the middle at 564 + 153 = 717, past the first neighbour but not the
  // second.
  expect(order()).toEqual(['kimi', 'google', 'qwen'])
  // Ten moves, not twenty, because the report leaves out the earlier simulated drag.
  expect(getDragPerfReport(manager)).toMatchObject({ moveAppliedCount: 10, commitAppliedCount: 1 })
  clearDragPerf(manager)
  await expect(simulateDragForPerf(manager, { ...request, points: [], commit: true })).resolves.toEqual({
    ok: false,
    appliedMoves: 0,
  })
  expect(getDragPerfReport(manager).dragRunId).toBeNull()
})
