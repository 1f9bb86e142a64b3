/*
 * Renders the status text and the buttons of a correction from its props, and keeps no state of
 * its own. The status and the comparison of both texts choose the buttons: stop while loading,
 * undo and accept for a changed result, otherwise close, with retry beside them when it is
 * available. A click just calls the owner's callback, and the bar changes when new props arrive.
 */
import { Check, RotateCw, Square, Undo2 } from 'lucide-react'
import { useI18n } from '../base/i18n'
import { Button } from '../widgets/Button'
import { IconButton } from '../widgets/IconButton'
import { Spinner } from '../widgets/Spinner'
import { type CorrectionState, isUnchanged } from './inline-correction'
import './CorrectionBar.css'

/**
 * Keyed by the correction's mode. A mode without an entry, such as 'note-polish' of a voice edit,
 * gets the general text in the bar.
 */
const DOING: Record<string, string> = { structure: '正在整理…', 'note-format': '正在格式化…' }
const DONE: Record<string, string> = { structure: '整理完成', 'note-format': '格式化完成' }
/** Messages for error codes. Any other error is itself a text to show. */
const REASONS: Record<string, string> = {
  'empty-selection': '请先选中文字',
  busy: '正在听写，请先结束',
  superseded: 'AI 已转去处理另一段文字',
}

interface CorrectionBarProps
  extends Pick<CorrectionState, 'status' | 'mode' | 'error' | 'originalText' | 'displayText'> {
  onAccept: () => void
  /**
   * Behind both the undo and the close button, so it also dismisses errors and unchanged results.
   */
  onRevert: () => void
  onStop: () => void
  onRetry?: () => void
}

/** Shows whether a correction is running, done or failed, with buttons to stop, accept, undo or repeat it. */
export function CorrectionBar(props: CorrectionBarProps) {
  const { status, mode, error, onAccept, onRevert, onStop, onRetry } = props
  const { t } = useI18n()
  if (status === 'idle') return null
  // Differences in outer blanks don't count: 'a ' for 'a' is reported as unchanged and can't be
  // accepted.
  const hasResult = status === 'done' && !isUnchanged(props)
  const retry = onRetry && (
    <IconButton label={t('重试')} onClick={onRetry}>
      <RotateCw />
    </IconButton>
  )
  return (
    <div className="correction-bar">
      <span className="correction-bar__status" role="status" data-status={status}>
        {status === 'loading' && (
          <>
            <Spinner size={14} />
            {t(DOING[mode ?? ''] ?? '正在修正…')}
          </>
        )}
        {status === 'done' && t(hasResult ? (DONE[mode ?? ''] ?? '修正完成') : '未变更')}
        {status === 'error' && t(REASONS[error ?? ''] ?? (error || '处理失败'))}
      </span>
      {status === 'loading' && (
        <IconButton label={t('停止')} onClick={onStop}>
          <Square />
        </IconButton>
      )}
      {hasResult && (
        <>
          {retry}
          <Button size="sm" variant="ghost" onClick={onRevert}>
            <Undo2 />
            {t('撤销')}
          </Button>
          <Button size="sm" variant="primary" onClick={onAccept}>
            <Check />
            {t('接受')}
          </Button>
        </>
      )}
      {status !== 'loading' && !hasResult && (
        <>
          {retry}
          <Button size="sm" variant="ghost" onClick={onRevert}>
            {t('关闭')}
          </Button>
        </>
      )}
    </div>
  )
}
