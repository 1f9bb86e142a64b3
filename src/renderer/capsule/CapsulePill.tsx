import { Pin } from 'lucide-react'
import { type CSSProperties, type MouseEvent, memo, useEffect, useRef } from 'react'
import { NOTE_COLOR_STYLES } from '#shared/notes/colors'
import type { NoteEntry } from '#shared/notes/records'
import { useI18n } from '../base/i18n'
import { noteExcerpt, noteTitleLine } from '../note-text/plain-text'
import { ColorDot } from '../widgets/ColorDot'
import { CapsuleDrawer } from './CapsuleDrawer'

interface CapsulePillProps {
  note: NoteEntry
  isSelected: boolean
  isExpanded: boolean
  isDragged: boolean
  onPress: (noteId: string, event: MouseEvent) => void
  onOpen: (noteId: string) => void
  onCollapse: () => void
}

/** A note's first line is cut to this length, which is more than fits: a longer one is slow to measure. */
const LINE_LENGTH = 120

const isOnButton = ({ target }: MouseEvent) => (target as Element).closest('button') !== null

/** A note in the capsule's list: one line, or the whole note when it is expanded. */
export const CapsulePill = memo(function CapsulePill(props: CapsulePillProps) {
  const { note, isSelected, isExpanded, isDragged, onPress, onOpen, onCollapse } = props
  const { t } = useI18n()
  const body = note.finalText || note.rawText
  const title = noteTitleLine(body).slice(0, LINE_LENGTH)
  const excerpt = noteExcerpt(body)
  const pill = useRef<HTMLDivElement>(null)
  // biome-ignore lint/correctness/useExhaustiveDependencies: an expanded note may have to be scrolled
  useEffect(() => {
    if (!isSelected) return
    // The selected note gets the focus, so that screen readers read it out.
    pill.current!.focus({ preventScroll: true })
    pill.current!.scrollIntoView({ block: 'nearest', behavior: 'smooth' })
  }, [isSelected, isExpanded])
  useEffect(() => {
    // The button that had the focus may have disappeared after its click: the selected note gets the focus.
    if (isSelected && document.activeElement === document.body) pill.current!.focus({ preventScroll: true })
  })

  return (
    // biome-ignore lint/a11y/useKeyWithClickEvents: `useCapsuleKeys` handles the keys for the whole page
    <div
      ref={pill}
      className="capsule-pill"
      style={{ '--glow': NOTE_COLOR_STYLES[note.colorTag].glow } as CSSProperties}
      data-expanded={isExpanded || undefined}
      data-dragged={isDragged || undefined}
      role="treeitem"
      aria-label={[title || t('未命名'), note.isPinned && t('已置顶')].filter(Boolean).join(', ')}
      aria-selected={isSelected}
      aria-expanded={isExpanded}
      tabIndex={-1}
      onMouseDown={event => {
        if (!isOnButton(event)) onPress(note.sessionId, event)
      }}
      onClick={event => {
        if (!isOnButton(event)) onOpen(note.sessionId)
      }}
    >
      {isExpanded ? (
        <CapsuleDrawer note={note} onCollapse={onCollapse} />
      ) : (
        <div className="capsule-pill__line">
          <ColorDot color={note.colorTag} />
          {note.isPinned && <Pin aria-label={t('已置顶')} />}
          <span>
            {title || t('未命名')}
            {excerpt && <span className="capsule-pill__excerpt">{excerpt}</span>}
          </span>
        </div>
      )}
    </div>
  )
})
