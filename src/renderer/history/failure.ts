import { Hourglass, TriangleAlert } from 'lucide-react'
import type { HistoryRecord } from './history-record'

/** Nothing has gone wrong where the text only comes later. */
export const signOf = (record: HistoryRecord) => (record.isTextAwaited ? Hourglass : TriangleAlert)

/** What a dictation that failed has left, to be translated. */
export function remainsOf(record: HistoryRecord): string {
  const {
    hasText,
    isTextAwaited,
    entry: { hasAudio },
  } = record
  if (isTextAwaited) return '录音已保存，语音模型就绪后会补上文字。'
  if (hasText) return hasAudio ? '中断前的文字和录音都在这里。' : '中断前的文字在这里，没有录音。'
  return hasAudio ? '没有文字，但录音还在。' : '没有留下文字和录音。'
}
