/**
 * Holds the states of a microphone test and the reducer that moves between them: idle, starting,
 * running or error. Each start carries a request number, and later answers count only if they
 * carry the number of the current test. The reducer has no timers and opens nothing; `MicTest`
 * sends the ticks and levels and ends the test when the seconds run out.
 */
export const MIC_TEST_SECONDS = 30
export const MIC_TEST_BARS = 16

export type MicTestState =
  | { phase: 'idle' /** Highest level of the last test; 0 without one. */; lastPeak: number }
  | { phase: 'starting'; reqId: number }
  | RunningMicTest
  | { phase: 'error'; message: string }

/** A test that is recording. All levels go from 0 to 1. */
export interface RunningMicTest {
  phase: 'running'
  reqId: number
  sessionId: string
  /** The most recent levels, the newest last. */
  bars: number[]
  level: number
  /**
   * Highest `level` since the start; it becomes `lastPeak` when the test is stopped.
   */
  peakLevel: number
  secondsLeft: number
}

export type MicTestAction =
  | { type: 'start'; reqId: number }
  | { type: 'started'; reqId: number; sessionId: string }
  | { type: 'failed'; reqId: number; message: string }
  | { type: 'levels'; reqId: number; bars: number[]; level: number }
  | { type: 'tick'; reqId: number }
  | { type: 'stop' }

/** Ignores actions of a test that was stopped or replaced. */
export function micTestReducer(state: MicTestState, action: MicTestAction): MicTestState {
  if (action.type === 'stop') {
    // A second stop returns the same state, so the peak of the last test isn't lost.
    if (state.phase === 'idle') return state
    return { phase: 'idle', lastPeak: state.phase === 'running' ? state.peakLevel : 0 }
  }
  const { reqId } = action
  if (action.type === 'start') {
    // A start during a test that is starting or running changes nothing.
    return state.phase === 'idle' || state.phase === 'error' ? { phase: 'starting', reqId } : state
  }
  // `idle` and `error` have no `reqId`, so a late answer can't revive a test that has ended.
  if (!('reqId' in state) || state.reqId !== reqId) return state
  if (state.phase === 'starting') {
    if (action.type === 'failed') return { phase: 'error', message: action.message }
    if (action.type !== 'started') return state
    const bars = new Array<number>(MIC_TEST_BARS).fill(0)
    const silence = { bars, level: 0, peakLevel: 0, secondsLeft: MIC_TEST_SECONDS }
    return { phase: 'running', reqId, sessionId: action.sessionId, ...silence }
  }
  if (action.type === 'levels') {
    const { bars, level } = action
    // After a peak of 0.734, a level of 0.3 lowers the meter but leaves the peak.
    return { ...state, bars, level, peakLevel: Math.max(state.peakLevel, level) }
  }
  return action.type === 'tick' ? { ...state, secondsLeft: Math.max(0, state.secondsLeft - 1) } : state
}
