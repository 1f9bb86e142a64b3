import type { SessionState } from '#shared/dictation/records'

/** What a dictation is doing; to be translated. In any other state none is running. */
export const DICTATING_LABELS: Partial<Record<SessionState, string>> = {
  starting: '正在准备听写',
  recording: '正在听写',
  transcribing: '正在转写',
  correcting: '正在整理',
  inserting: '正在插入',
}
