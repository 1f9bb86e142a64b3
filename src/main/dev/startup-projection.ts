// Records what a user would have seen during the start of a replayed dictation, and when. The rules are those
// of a real dictation, but the state is separate.
import type { SessionState } from '#shared/dictation/records'
import type { WireEvents } from '#shared/runtime/events'
import {
  applyPartialTextUpdate,
  markSessionRecording,
  type ProjectedSession,
} from '../dictation/session-projection'

/** Milliseconds from the start of a replayed dictation to each event; `null` until it happens. */
export interface StartupTimes {
  wsConnectedAtMs: number | null
  startFrameSentAtMs: number | null
  asrReadyAtMs: number | null
  /** When the main process heard that the back end was ready. */
  asrReadyObservedAtMs: number | null
  recordingVisibleAtMs: number | null
}

type Projection = ProjectedSession<{ sessionId: string; state: SessionState }> & StartupTimes

export function createStartupProjection({ sessionId, nowMs }: { sessionId: string; nowMs: () => number }) {
  const state: Projection = {
    activeSession: { sessionId, state: 'starting' },
    activePartialText: null,
    activePartialRawText: null,
    wsConnectedAtMs: null,
    startFrameSentAtMs: null,
    asrReadyAtMs: null,
    asrReadyObservedAtMs: null,
    recordingVisibleAtMs: null,
  }
  return {
    state,
    onAsrReady: (times: Omit<StartupTimes, 'recordingVisibleAtMs'>) => recordReplayAsrReady(state, times),
    onAsrVisible(event: WireEvents['asr-visible']): void {
      if (markSessionRecording(state, event.sessionId)) state.recordingVisibleAtMs = nowMs()
      applyPartialTextUpdate(state, event)
    },
  }
}

/** Stores the times from the first report that the back end is ready. Later reports only add missing ones. */
export function recordReplayAsrReady(
  state: StartupTimes,
  times: Omit<StartupTimes, 'recordingVisibleAtMs'>,
): void {
  state.wsConnectedAtMs ??= times.wsConnectedAtMs
  state.startFrameSentAtMs ??= times.startFrameSentAtMs
  state.asrReadyAtMs ??= times.asrReadyAtMs
  state.asrReadyObservedAtMs ??= times.asrReadyObservedAtMs
}
