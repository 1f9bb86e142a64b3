/*
 * Checks which drag moves the coordinator applies, merges or drops. Each test gets a fresh
 * coordinator and a list of the sequence numbers that reached the `apply` callback. Queued moves
 * wait for an immediate, so the tests await one of their own: it was scheduled later and therefore
 * runs after the coordinator's.
 */
import { setImmediate } from 'node:timers/promises'
import { expect, test } from 'vitest'
import { type AppliedDragMove, DragCoordinator } from './coordinator'

function follow() {
  const coordinator = new DragCoordinator()
  const applied: number[] = []
  return {
    coordinator,
    applied,
    move: (...sequence: number[]) => {
      for (const seq of sequence) coordinator.enqueueMove(moveOf(seq), ({ seq }) => applied.push(seq))
    },
  }
}

const moveOf = (seq: number): AppliedDragMove => ({
  sourceId: 'google',
  frameBounds: { x: seq, y: 0, width: 300, height: 500 },
  seq,
  rendererSentAt: 0,
  helperReceivedAt: 0,
})

test('only the newest of several simultaneous moves is applied, and older moves that arrive later are dropped', async () => {
  const { coordinator, applied, move } = follow()
  move(5, 6, 7)
  expect(applied).toEqual([])
  await setImmediate()
  // Both are stale now, because a number equal to the last applied one is dropped too. The five
  // moves split into one applied, two replaced while waiting (5 and 6) and two dropped.
  move(7, 6)
  await setImmediate()
  expect(applied).toEqual([7])
  expect(coordinator.getMetrics()).toMatchObject({
    enqueuedMoves: 5,
    appliedMoves: 1,
    coalescedMoves: 2,
    staleMovesDropped: 2,
  })
})

test('a move from before the drop is not applied after the drop', async () => {
  const { coordinator, applied, move } = follow()
  move(9)
  coordinator.markApplied('google', 9)
  move(8)
  await setImmediate()
  expect(applied).toEqual([])
  expect(coordinator.getMetrics()).toMatchObject({ coalescedMoves: 1, staleMovesDropped: 1 })
  move(10)
  await setImmediate()
  expect(applied).toEqual([10])
})

test('a pane that is closed and opened again accepts move numbers from the start', async () => {
  const { coordinator, applied, move } = follow()
  move(40)
  coordinator.flushPendingNow()
  move(41)
  coordinator.forget('google')
  // Move 41 was still waiting and is discarded by `forget`. With 40 forgotten as well, 1 counts as
  // new.
  move(1)
  await setImmediate()
  expect(applied).toEqual([40, 1])
})
