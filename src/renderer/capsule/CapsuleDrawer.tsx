import { Check, ChevronUp, Copy, Palette, SquareArrowOutUpRight, Trash2 } from 'lucide-react'
import { useEffect, useMemo, useState } from 'react'
import { NOTE_COLOR_TAGS } from '#shared/notes/colors'
import type { NoteEntry } from '#shared/notes/records'
import { useDesktopApi } from '../base/BridgeGate'
import { useI18n } from '../base/i18n'
import { Button } from '../widgets/Button'
import { ColorDot, NOTE_COLOR_NAMES } from '../widgets/ColorDot'
import { IconButton } from '../widgets/IconButton'
import { noteAttachmentsInOrder } from './attachment-order'
import { CapsuleAttachmentTile } from './CapsuleAttachmentTile'
import { capsuleNoteText, capsuleNoteTimeLabel, copyNote } from './capsule-state'

const COPIED_MS = 1500

/** The expanded note: its whole text and attachments, and buttons to delete, colour, copy or open it. */
export function CapsuleDrawer({ note, onCollapse }: { note: NoteEntry; onCollapse: () => void }) {
  const api = useDesktopApi()
  const { t, dateLocale } = useI18n()
  const [isColoring, setColoring] = useState(false)
  const { sessionId, colorTag, finalText, attachments } = note
  const files = useMemo(() => noteAttachmentsInOrder(finalText, attachments), [finalText, attachments])
  const { title, rest } = useMemo(() => capsuleNoteText(note), [note])
  return (
    <div className="capsule-drawer">
      <header>
        <ColorDot color={colorTag} />
        <time dateTime={note.updatedAt ?? note.createdAt}>{capsuleNoteTimeLabel(note, dateLocale)}</time>
        <IconButton label={t('收起')} onClick={onCollapse}>
          <ChevronUp />
        </IconButton>
      </header>
      {/* The text can get the focus, so that screen readers read it out. */}
      <p tabIndex={-1}>
        <span className="capsule-drawer__title">{title}</span>
        {rest && `\n${rest}`}
      </p>
      {files.length > 0 && (
        <ul className="capsule-drawer__files">
          {files.map(({ key, attachment }) => (
            <CapsuleAttachmentTile key={key} sessionId={sessionId} attachment={attachment} />
          ))}
        </ul>
      )}
      {isColoring && (
        <fieldset className="capsule-drawer__colors" aria-label={t('改颜色')}>
          {NOTE_COLOR_TAGS.map(color => (
            <IconButton
              key={color}
              label={t(NOTE_COLOR_NAMES[color])}
              isPressed={color === colorTag}
              onClick={() => {
                setColoring(false)
                void api.updateNoteColor({ sessionId, colorTag: color })
              }}
            >
              <ColorDot color={color} />
            </IconButton>
          ))}
        </fieldset>
      )}
      <footer>
        <IconButton label={t('删除')} onClick={() => void api.deleteNote(sessionId)}>
          <Trash2 />
        </IconButton>
        <IconButton label={t('改颜色')} isPressed={isColoring} onClick={() => setColoring(!isColoring)}>
          <Palette />
        </IconButton>
        <CopyButton note={note} />
        <Button variant="ghost" size="sm" onClick={() => void api.openNoteInMain(sessionId)}>
          <SquareArrowOutUpRight aria-hidden />
          {t('在笔记中打开')}
        </Button>
      </footer>
    </div>
  )
}

function CopyButton({ note }: { note: NoteEntry }) {
  const { t } = useI18n()
  const [isCopied, setCopied] = useState(false)
  useEffect(() => {
    if (!isCopied) return
    const timer = setTimeout(() => setCopied(false), COPIED_MS)
    return () => clearTimeout(timer)
  }, [isCopied])
  return (
    <IconButton
      className="capsule-drawer__copy"
      label={t(isCopied ? '已复制' : '复制')}
      onClick={async () => setCopied(await copyNote(note))}
    >
      {isCopied ? <Check /> : <Copy />}
      {isCopied && t('已复制')}
    </IconButton>
  )
}
