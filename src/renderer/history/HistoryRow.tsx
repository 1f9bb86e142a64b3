/*
 * Renders a collapsed dictation as one clickable line with its time, its text and quick actions. A
 * single optional flag switches the row between opening and selecting, while the click goes to the
 * same callback in both modes. The row is memoized, so the parent should pass stable callbacks and
 * records to spare long lists from rendering again.
 */
import { Check, Copy, Ellipsis } from 'lucide-react'
import { type MouseEvent, memo } from 'react'
import { useI18n } from '../base/i18n'
import { formatTimeOfDay } from '../base/time-labels'
import { IconButton } from '../widgets/IconButton'
import { RowButton } from '../widgets/RowButton'
import { failureIcon, whatIsLeft } from './failure'
import type { HistoryRecord } from './history-record'
import './HistoryRow.css'

/**
 * The props that the closed row and the open card have in common.
 */
export interface HistoryEntryProps {
  record: HistoryRecord
  isCopied: boolean
  onCopy: (record: HistoryRecord) => void
  /** Opens the entry's menu: below `button` if that was clicked, otherwise at the pointer. */
  onMenu: (record: HistoryRecord, event: MouseEvent, button?: Element) => void
}

interface HistoryRowProps extends HistoryEntryProps {
  /** Whether the row is ticked while the user selects entries; `undefined` when a click opens the entry. */
  isSelected?: boolean
  onOpen: (record: HistoryRecord) => void
}

/** A closed entry of the history, in one line. */
export const HistoryRow = memo(function HistoryRow(props: HistoryRowProps) {
  const { record, isCopied, isSelected, onOpen, onCopy, onMenu } = props
  const { entry, createdMs, copyText, hasText, isTextAwaited } = record
  const { t } = useI18n()
  // `false` is an unticked row in selection mode, so this must compare with `undefined` instead of
  // testing for truth.
  const isSelecting = isSelected !== undefined
  const hasFailed = entry.state === 'error'
  const FailureIcon = failureIcon(record)
  // The line shows the text if there is one, then the entry's error, then what is left of the
  // dictation. `data-failed` is set only if a failed entry has no text and none is awaited, so a
  // failed entry with text keeps its normal look.
  return (
    <li className="list-row history-row" onContextMenu={event => onMenu(record, event)}>
      <RowButton
        className="history-row__open"
        isSelected={isSelected}
        aria-expanded={isSelecting ? undefined : false}
        onClick={() => onOpen(record)}
      >
        <time dateTime={entry.createdAt}>{formatTimeOfDay(createdMs)}</time>
        {hasFailed && <FailureIcon aria-label={t('未完成')} />}
        <span
          className="list-row__text history-row__text"
          data-failed={hasFailed && !hasText && !isTextAwaited}
        >
          {copyText || t(entry.error || whatIsLeft(record))}
        </span>
      </RowButton>
      {!isSelecting && (
        <span className="history-row__actions">
          <IconButton
            label={t(isCopied ? '已复制' : '复制')}
            disabled={!hasText}
            onClick={() => onCopy(record)}
          >
            {isCopied ? <Check /> : <Copy />}
          </IconButton>
          <IconButton
            label={t('更多')}
            aria-haspopup="menu"
            onClick={event => onMenu(record, event, event.currentTarget)}
          >
            <Ellipsis />
          </IconButton>
        </span>
      )}
    </li>
  )
})
