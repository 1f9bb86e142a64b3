export interface HistoryPlayerState {
  /** Id of the recording while it is playing; `null` while it is stopped. */
  playingId: string | null
  /** Length of the recording in seconds; 0 until it is known. */
  duration: number
  currentTime: number
  /** The file of the recording is missing or can't be read. */
  hasFailed: boolean
}

export type HistoryPlayerAction =
  | { type: 'reset' }
  | { type: 'probe.duration' | 'play.duration'; duration: number }
  | { type: 'play.start'; sessionId: string }
  | { type: 'play.time'; currentTime: number }
  | { type: 'play.stop'; resetTime: boolean }
  | { type: 'play.fail' }

export const STOPPED_PLAYER: HistoryPlayerState = {
  playingId: null,
  duration: 0,
  currentTime: 0,
  hasFailed: false,
}

export function historyPlayerReducer(
  state: HistoryPlayerState,
  action: HistoryPlayerAction,
): HistoryPlayerState {
  switch (action.type) {
    case 'reset':
      return STOPPED_PLAYER
    case 'probe.duration':
    case 'play.duration':
      return { ...state, duration: action.duration }
    case 'play.start':
      return { ...state, playingId: action.sessionId, hasFailed: false }
    case 'play.time':
      return { ...state, currentTime: action.currentTime }
    case 'play.stop':
      return { ...state, playingId: null, currentTime: action.resetTime ? 0 : state.currentTime }
    case 'play.fail':
      return { ...state, playingId: null, hasFailed: true }
  }
}
