import { type RefObject, useCallback, useEffect, useLayoutEffect, useRef, useState } from 'react'
import type { NoteEntry } from '#shared/notes/records'
import { useDesktopApi } from '../base/BridgeGate'
import { useI18n } from '../base/i18n'
import { PlainButton } from '../widgets/Button'
import { ListEnd } from '../widgets/ListEnd'
import { CapsulePill } from './CapsulePill'
import type { useNoteDrag } from './note-drag'

/** Number of notes rendered at first and at each scroll to the end. Most screens have room for fewer. */
const NOTES_PER_PAGE = 50

interface CapsuleListProps {
  ref: RefObject<HTMLDivElement | null>
  notes: NoteEntry[]
  selectedId: string | null
  /** The note that is expanded, if any. */
  expandedId: string | null
  onExpand: (noteId: string | null) => void
  isHidden: boolean
  drag: ReturnType<typeof useNoteDrag>
}

/** The list of notes in the capsule. Further notes are rendered as the user scrolls. */
export function CapsuleList(props: CapsuleListProps) {
  const { ref, notes, selectedId, expandedId, onExpand, isHidden, drag } = props
  const api = useDesktopApi()
  const { t } = useI18n()
  const [reached, setReached] = useState(NOTES_PER_PAGE)
  if (isHidden && reached !== NOTES_PER_PAGE) setReached(NOTES_PER_PAGE)
  const selected = notes.findIndex(({ sessionId }) => sessionId === selectedId)
  const drawn = Math.max(reached, selected + NOTES_PER_PAGE)

  // The capsule opens at the top, or at the selected note, which new notes may have moved down meanwhile.
  useLayoutEffect(() => {
    const list = ref.current!
    if (isHidden) list.scrollTop = 0
    const chosen = list.querySelector<HTMLElement>('[aria-selected="true"]')
    chosen?.scrollIntoView({ block: 'nearest' })
    chosen?.focus({ preventScroll: true })
  }, [ref, isHidden])

  // After the selected note was deleted, selects the one that has taken its place.
  const place = useRef(0)
  useEffect(() => {
    if (selected >= 0) place.current = selected
    const next = notes[place.current] ?? notes.at(-1)
    if (selectedId && selected < 0 && next && !isHidden) void api.selectCapsuleNote(next.sessionId)
  }, [api, notes, selectedId, selected, isHidden])

  const { draggedId, pressNote, isClick } = drag
  const open = useCallback(
    (noteId: string) => {
      if (!isClick()) return
      void api.selectCapsuleNote(noteId)
      onExpand(noteId)
    },
    [api, isClick, onExpand],
  )
  const collapse = useCallback(() => onExpand(null), [onExpand])

  return (
    <div ref={ref} className="capsule-list">
      {notes.length === 0 ? (
        <div className="capsule-list__empty">
          <p>{t('暂无笔记')}</p>
          <p>{t('用「存为笔记」的按键结束听写，或从识别历史中转存')}</p>
        </div>
      ) : (
        <div className="capsule-list__notes" role="tree" aria-label={t('快速笔记')}>
          {notes.slice(0, drawn).map(note => (
            <CapsulePill
              key={note.sessionId}
              note={note}
              isSelected={note.sessionId === selectedId}
              isExpanded={note.sessionId === expandedId}
              isDragged={note.sessionId === draggedId}
              onPress={pressNote}
              onOpen={open}
              onCollapse={collapse}
            />
          ))}
        </div>
      )}
      {drawn < notes.length && <ListEnd onReached={() => setReached(drawn + NOTES_PER_PAGE)}>{null}</ListEnd>}
      <PlainButton
        className="capsule-list__rest"
        aria-label={t('关闭快速笔记列表')}
        tabIndex={-1}
        onClick={() => void api.hideCapsule()}
      />
    </div>
  )
}
