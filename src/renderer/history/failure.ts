import { Hourglass, TriangleAlert } from 'lucide-react'
import type { HistoryRecord } from './history-record'

/**
 * Icon of an entry without a result: an hourglass if its text is still to come, since nothing has gone wrong
 * then; otherwise a warning.
 */
export const failureIcon = (record: HistoryRecord) => (record.isTextAwaited ? Hourglass : TriangleAlert)

/** Translation key of the sentence that says whether a failed dictation has left text or a recording. */
export function whatIsLeft(record: HistoryRecord): string {
  const {
    hasText,
    isTextAwaited,
    entry: { hasAudio },
  } = record
  if (isTextAwaited) return '录音已保存，语音模型就绪后会补上文字。'
  if (hasText) return hasAudio ? '识别出的文字和录音都在这里。' : '识别出的文字在这里，没有录音。'
  return hasAudio ? '没有文字，但录音还在。' : '没有留下文字和录音。'
}
