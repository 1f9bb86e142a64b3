import type { SessionState } from '#shared/dictation/records'

/** Translation keys for the states of a running dictation. In any other state, no dictation is running. */
export const DICTATING_LABELS: Partial<Record<SessionState, string>> = {
  starting: '正在准备听写',
  recording: '正在听写',
  transcribing: '正在转写',
  correcting: '正在整理',
  inserting: '正在插入',
}
