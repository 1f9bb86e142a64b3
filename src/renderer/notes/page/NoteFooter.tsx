import { ChevronDown } from 'lucide-react'
import { useMemo } from 'react'
import { NOTE_COLOR_TAGS, type NoteColorTag } from '#shared/notes/colors'
import type { NoteEntry } from '#shared/notes/records'
import { useI18n } from '../../base/i18n'
import { useSnapshot } from '../../base/snapshots'
import { PlainButton } from '../../widgets/Button'
import { ColorDot } from '../../widgets/ColorDot'
import { IconButton } from '../../widgets/IconButton'
import { colorItems } from '../color-items'
import type { NoteEditorMode } from '../saving/useNoteEditorMode'
import { EDITOR_MODE_LOOKS, editorModeItems } from './editor-modes'
import { NoteToolbarMenu } from './NoteToolbarMenu'
import { noteBody, noteCharCount } from './note-facts'
import { useTextAfterPause } from './useTextAfterPause'
import './NoteFooter.css'

interface NoteFooterProps {
  note: NoteEntry
  isInTrash: boolean
  mode: NoteEditorMode
  isAiAtWork: boolean
  onChangeColor: (color: NoteColorTag) => void
  onChangeMode: (mode: NoteEditorMode) => void
}

export function NoteFooter(props: NoteFooterProps) {
  const { note, isInTrash, mode, isAiAtWork, onChangeColor, onChangeMode } = props
  const { t } = useI18n()
  const folderName = useSnapshot(({ folders }) => folders.find(({ id }) => id === note.folderId)?.name)
  const body = useTextAfterPause(noteBody(note))
  const count = useMemo(() => noteCharCount(body), [body])
  return (
    <footer className="note-footer">
      <span>{t('{{count}} 字', { count })}</span>
      {!isInTrash && (
        <NoteToolbarMenu
          edge="left"
          trigger={
            <IconButton label={t('更改颜色')} side="top">
              <ColorDot color={note.colorTag} />
            </IconButton>
          }
          items={colorItems(NOTE_COLOR_TAGS, note.colorTag, onChangeColor, t)}
        />
      )}
      {folderName && <span className="note-footer__folder">{folderName}</span>}
      {!isInTrash && (
        <NoteToolbarMenu
          trigger={
            <PlainButton className="note-footer__mode" disabled={isAiAtWork}>
              {t(EDITOR_MODE_LOOKS[mode].name)}
              <ChevronDown aria-hidden />
            </PlainButton>
          }
          items={editorModeItems({ mode, isAiAtWork, onChoose: onChangeMode, t })}
        />
      )}
    </footer>
  )
}
