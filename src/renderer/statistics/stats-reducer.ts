/*
 * Holds the state of the statistics view and the rules by which it changes. Loading and sharing
 * run side by side, and both take their request number from one counter. A result is accepted if
 * its number matches the request in progress; otherwise the state object is returned unchanged.
 * Received figures survive later loads and failures, so the view can keep showing them.
 */
import type { DictationStats } from '#shared/statistics/records'
import type { ReducerStore } from '../base/useReducerStore'
import { buildHeatmapWeeks, pageHeatmapWeeks } from './heatmap'

export type ShareMode = 'copy' | 'save'

/** `data` holds the last statistics received, even while newer ones are loading or after that has failed. */
type StatsLoad =
  | { phase: 'idle' | 'ready'; data?: DictationStats }
  | { phase: 'loading'; data?: DictationStats; requestId: number }
  | { phase: 'failed'; data?: DictationStats; message: string }

export interface StatsState {
  load: StatsLoad
  share: { phase: 'idle' } | { phase: 'working'; mode: ShareMode; requestId: number }
  /**
   * Callers read this number just before they send `begin_load` or `begin_share`, and use it to
   * label their result. Nothing may wait between the two steps, or another request could take the
   * number.
   */
  nextRequestId: number
  /** How many weeks before the newest one the heat map ends. */
  pageOffset: number
  /** Newest dictation at the last request for statistics. When a newer one ends, they are requested again. */
  syncedSessionId?: string
}

export type StatsAction =
  | { type: 'begin_load'; syncedSessionId?: string }
  | { type: 'load_succeeded'; requestId: number; stats: DictationStats }
  | { type: 'load_failed'; requestId: number; message: string }
  | { type: 'step_heatmap_prev'; maxOffset: number }
  | { type: 'step_heatmap_next' }
  | { type: 'begin_share'; mode: ShareMode }
  | { type: 'end_share'; requestId: number }
  /** The view was hidden: the results of running requests are ignored. */
  | { type: 'detach' }

export type StatsStore = ReducerStore<StatsState, StatsAction>

/**
 * Less than the 21 weeks of a page, so neighbouring pages share 9 weeks.
 */
const HEATMAP_STEP_WEEKS = 12

export const initialStatsState = (): StatsState => ({
  load: { phase: 'idle' },
  share: { phase: 'idle' },
  nextRequestId: 0,
  pageOffset: 0,
})

export function statsLoadReducer(state: StatsState, action: StatsAction): StatsState {
  const { load, share, nextRequestId, pageOffset } = state
  const { data } = load
  // False for an older request, and also after `detach`, when nothing is loading any more.
  const isAwaited = (requestId: number) => load.phase === 'loading' && load.requestId === requestId
  // Returns the same object if the page stays, so that a step at either end changes nothing.
  const showPage = (offset: number) => (offset === pageOffset ? state : { ...state, pageOffset: offset })

  switch (action.type) {
    // Allowed during another load, too: the new number replaces the old one, whose answer is then
    // ignored.
    case 'begin_load':
      return {
        ...state,
        load: { phase: 'loading', data, requestId: nextRequestId },
        nextRequestId: nextRequestId + 1,
        syncedSessionId: action.syncedSessionId ?? state.syncedSessionId,
      }
    case 'load_succeeded': {
      if (!isAwaited(action.requestId)) return state
      const { daily, endDate } = action.stats
      // New figures may cover fewer weeks, so the offset is limited again. With 30 weeks, an
      // offset of 24 becomes 9.
      const { offset } = pageHeatmapWeeks(buildHeatmapWeeks(daily, endDate), pageOffset)
      return { ...state, load: { phase: 'ready', data: action.stats }, pageOffset: offset }
    }
    case 'load_failed':
      if (!isAwaited(action.requestId)) return state
      return { ...state, load: { phase: 'failed', data, message: action.message } }
    case 'step_heatmap_prev':
      // The caller supplies the limit. From 24 with a limit of 33, the step ends at 33 and not at
      // 36.
      return showPage(Math.min(pageOffset + HEATMAP_STEP_WEEKS, action.maxOffset))
    case 'step_heatmap_next':
      return showPage(Math.max(0, pageOffset - HEATMAP_STEP_WEEKS))
    case 'begin_share':
      // There is one share at a time, and none before any figures have arrived.
      if (!data || share.phase === 'working') return state
      return {
        ...state,
        share: { phase: 'working', mode: action.mode, requestId: nextRequestId },
        nextRequestId: nextRequestId + 1,
      }
    case 'end_share':
      // A share that was dropped by `detach` can't end a newer one, since their numbers differ.
      if (share.phase === 'idle' || share.requestId !== action.requestId) return state
      return { ...state, share: { phase: 'idle' } }
    case 'detach':
      if (load.phase !== 'loading' && share.phase === 'idle') return state
      // The counter isn't reset, so the number of a dropped request can't be given out again. A
      // load in progress goes back to `ready` if there are earlier figures, otherwise to `idle`.
      return {
        ...state,
        load: load.phase === 'loading' ? { phase: data ? 'ready' : 'idle', data } : load,
        share: { phase: 'idle' },
      }
  }
}
