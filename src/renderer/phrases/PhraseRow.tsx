/*
 * Splits a row of the list into an outer item that follows the drag and memoised content that
 * doesn't. The position values from `useSortable` change while rows move and stay in the outer
 * part. The content calls its handlers with the phrase itself, so the list can give the same
 * functions to each row and the memoisation holds.
 */
import { useSortable } from '@dnd-kit/sortable'
import { CSS } from '@dnd-kit/utilities'
import { Check, Copy, Ellipsis, GripVertical, Pin } from 'lucide-react'
import { memo } from 'react'
import type { Phrase } from '#shared/phrases/records'
import { useI18n } from '../base/i18n'
import { PlainButton } from '../widgets/Button'
import { IconButton } from '../widgets/IconButton'
import { RowButton } from '../widgets/RowButton'
import type { InputCodeInfo } from './codes/input-codes'

interface PhraseContentProps extends InputCodeInfo {
  phrase: Phrase
  /** Name of the phrase's group. Shown only where the list mixes phrases of several groups. */
  groupName?: string
  /** Whether the phrase is selected. `undefined` outside selection mode, when a click opens the phrase. */
  isSelected?: boolean
  /**
   * Swaps the copy icon for a check mark.
   */
  isCopied: boolean
  onOpen: (phrase: Phrase) => void
  onCopy: (phrase: Phrase) => void
  onMenu: (phrase: Phrase, button: Element) => void
}

interface PhraseRowProps extends PhraseContentProps {
  isSortable: boolean
}

export function PhraseRow({ isSortable, ...content }: PhraseRowProps) {
  const { t } = useI18n()
  const { id } = content.phrase
  // The listeners go on the handle alone, so pressing the rest of the row still opens or selects
  // it. The `aria-roledescription` that comes with `attributes` is removed again, which works only
  // because the override stands after the spread.
  const { setNodeRef, setActivatorNodeRef, attributes, listeners, transform, transition, isDragging } =
    useSortable({ id, disabled: !isSortable })
  // `CSS.Translate` takes only the offset from the transform and leaves out the scale, so a row
  // isn't stretched when it passes one of another height.
  return (
    <li
      ref={setNodeRef}
      className="list-row phrase-row"
      data-dragged={isDragging}
      style={{ transform: CSS.Translate.toString(transform), transition }}
    >
      <PhraseContent {...content} />
      {isSortable && (
        <PlainButton
          ref={setActivatorNodeRef}
          className="phrase-row__handle"
          {...attributes}
          {...listeners}
          aria-roledescription={undefined}
          aria-label={t('拖动排序')}
        >
          <GripVertical size={14} aria-hidden />
        </PlainButton>
      )}
    </li>
  )
}

/**
 * Limits how much text a row puts on the page: of a phrase with 5,000 characters the first 300 are
 * drawn. The handlers still get the whole phrase.
 */
const SHOWN_CHARS = 300

/** Memoised: while a phrase is dragged all rows move, but their content needn't be rendered again. */
const PhraseContent = memo(function PhraseContent(props: PhraseContentProps) {
  const { phrase, code, isCustom, groupName, isSelected, isCopied, onOpen, onCopy, onMenu } = props
  const { t } = useI18n()
  // Must compare with `undefined`: `false` means an unselected row in selection mode, where the
  // copy and menu buttons are hidden too.
  const isSelecting = isSelected !== undefined
  return (
    <>
      <RowButton className="phrase-row__open" isSelected={isSelected} onClick={() => onOpen(phrase)}>
        {phrase.isPinned && (
          <span className="phrase-row__pin" title={t('已置顶')}>
            <Pin size={13} aria-label={t('已置顶')} />
          </span>
        )}
        <span className="list-row__text">{phrase.text.slice(0, SHOWN_CHARS)}</span>
        {groupName && <span className="phrase-row__group">{groupName}</span>}
        {phrase.pendingOp && (
          <span
            className="phrase-row__pending"
            role="img"
            aria-label={t('等待同步到云端')}
            title={t('等待同步到云端')}
          />
        )}
        <span className="phrase-row__code">
          {code && (
            <kbd data-custom={isCustom} title={t('在搜索框中输入此码，即可找到这条常用语。')}>
              {code}
            </kbd>
          )}
        </span>
      </RowButton>
      {!isSelecting && (
        <span className="phrase-row__actions">
          <IconButton
            label={t(isCopied ? '已复制' : '复制')}
            aria-label={t('复制')}
            onClick={() => onCopy(phrase)}
          >
            {isCopied ? <Check /> : <Copy />}
          </IconButton>
          <IconButton
            label={t('更多操作')}
            aria-haspopup="menu"
            onClick={event => onMenu(phrase, event.currentTarget)}
          >
            <Ellipsis />
          </IconButton>
        </span>
      )}
    </>
  )
})
