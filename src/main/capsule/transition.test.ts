import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { capsuleFields } from '../telemetry/capsule-fields'
import { CapsuleTransitions } from './transition'

const closed = vi.fn()
const finished = vi.fn()
let transitions: CapsuleTransitions
beforeEach(() => {
  vi.useFakeTimers({ now: 1_000 })
  vi.clearAllMocks()
  transitions = new CapsuleTransitions({ closed, finished })
})
afterEach(() => void vi.useRealTimers())

test('an opening is measured from the hotkey to its last frame', () => {
  const id = transitions.beginCapsuleTransition('open', 'hotkey', { hotkeyAt: 990 })
  transitions.countCapsuleDisturbance('heightIpcDuringTransition')
  transitions.markCapsuleMilestone('firstRafAt', 1_040, id)
  transitions.markCapsuleMilestone('firstRafAt', 1_090, id)
  transitions.countCapsuleDisturbance('heightIpcDuringTransition')
  transitions.markCapsuleMilestone('transitionEndAt', 1_240, id)
  transitions.recordCapsuleFrames([10, 30, 40], [60], id)
  transitions.recordCapsuleFrames([99], [], 'another')
  transitions.finishCapsuleTransition(true, id)
  expect(finished).toHaveBeenCalledOnce()
  expect(capsuleFields(closed.mock.calls[0]![0])).toMatchObject({
    hotkey_to_first_raf_ms: 50,
    visual_duration_ms: 200,
    frame_count: 3,
    max_frame_delta_ms: 40,
    dropped_frame_count_24ms: 2,
    dropped_frame_count_32ms: 1,
    long_task_count_50ms: 1,
    height_ipc_during_transition: 1,
    success: true,
  })
})

test('a transition fails when another one replaces it, or when it never ends', () => {
  transitions.beginCapsuleTransition('open', 'hotkey')
  transitions.beginCapsuleTransition('close', 'close_button')
  expect(closed).toHaveBeenCalledWith(expect.objectContaining({ action: 'open', success: false }))
  expect(finished).not.toHaveBeenCalled()
  vi.advanceTimersByTime(800)
  expect(closed).toHaveBeenLastCalledWith(expect.objectContaining({ action: 'close', success: false }))
  expect(finished).toHaveBeenCalledOnce()
  expect(transitions.current).toBeNull()
})
