/*
 * Draws one note as a list row that serves both for opening and for selecting. The parent's
 * `isSelected` chooses between the two modes, and clicks are reported back with the whole record,
 * so the row needs no state or store. Titles and excerpts come ready from the record; only the
 * date is formatted here.
 */
import { ChevronRight, Ellipsis, Mic, Paperclip, Pin } from 'lucide-react'
import { type MouseEvent, memo } from 'react'
import { useI18n } from '../../base/i18n'
import { ColorDot } from '../../widgets/ColorDot'
import { IconButton } from '../../widgets/IconButton'
import { RowButton } from '../../widgets/RowButton'
import type { NoteListRecord } from './list-index'
import { formatNoteRowDate } from './recency'
import './NoteRow.css'

interface NoteRowProps {
  record: NoteListRecord
  /**
   * Passed in rather than read from the clock, so that a new day changes a prop and the memoized
   * row is drawn again.
   */
  today: number
  /** The note's folder, shown when the list has notes of several folders. */
  folderName?: string
  /** Whether the row is ticked while the user selects notes; `undefined` when a click opens the note. */
  isSelected?: boolean
  onOpen: (record: NoteListRecord) => void
  /** Opens the note's menu: below `button` if that was clicked, otherwise at the pointer. */
  onMenu: (record: NoteListRecord, event: MouseEvent, button?: Element) => void
}

/**
 * `memo` compares props shallowly, so `onOpen` and `onMenu` must keep their identity between
 * renders. Then ticking one note redraws that row and not its neighbours, whose props are the
 * same.
 */
export const NoteRow = memo(function NoteRow({
  record,
  today,
  folderName,
  isSelected,
  onOpen,
  onMenu,
}: NoteRowProps) {
  const { t, dateLocale } = useI18n()
  const { entry, title, excerpt, timestampIso, colorTag, hasAudio } = record
  // `false` means selecting but not ticked, so a plain truth test would mix it up with
  // `undefined`.
  const isSelecting = isSelected !== undefined
  // The context menu handler is on the whole item and works while selecting too, when the menu
  // button is gone. That button passes itself as the third argument to anchor the menu.
  return (
    <li className="list-row note-row" onContextMenu={event => onMenu(record, event)}>
      <RowButton className="note-row__open" isSelected={isSelected} onClick={() => onOpen(record)}>
        {!isSelecting && <ColorDot color={colorTag} />}
        <span className="note-row__text">
          <span className="note-row__line">
            <strong className="note-row__title">{title || t('未命名')}</strong>
            {entry.isPinned && <Pin aria-label={t('已置顶')} />}
            {hasAudio && <Mic aria-label={t('录音文件')} />}
            {entry.attachments.length > 0 && <Paperclip aria-label={t('附件')} />}
            {folderName && <span className="note-row__folder">{folderName}</span>}
          </span>
          {excerpt && <span className="note-row__excerpt">{excerpt}</span>}
        </span>
        <time className="note-row__date" dateTime={timestampIso}>
          {formatNoteRowDate(timestampIso, dateLocale, today)}
        </time>
        {!isSelecting && <ChevronRight className="note-row__chevron" aria-hidden />}
      </RowButton>
      {!isSelecting && (
        <IconButton
          className="note-row__more"
          label={t('更多')}
          aria-haspopup="menu"
          onClick={event => onMenu(record, event, event.currentTarget)}
        >
          <Ellipsis />
        </IconButton>
      )}
    </li>
  )
})
