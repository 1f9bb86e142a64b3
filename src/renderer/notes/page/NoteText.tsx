import { type ComponentProps, useState } from 'react'
import type { NoteEntry } from '#shared/notes/records'
import { useI18n } from '../../base/i18n'
import { toNoteHtml } from '../../note-text/conversion'
import { NoteEditor } from '../editor/NoteEditor'
import { useNoteSaveStatus } from '../saving/useNoteSave'
import { beginWriting } from './begin-writing'
import { noteBody } from './note-facts'

interface NoteTextProps extends Omit<ComponentProps<typeof NoteEditor>, 'sessionId' | 'content'> {
  note: NoteEntry
  /** What the user has written and nobody has stored yet. */
  readDraft: () => string | null
  /** Something else stands in its place. It keeps its cursor, and what can be undone. */
  isHidden: boolean
}

/** The note in its editor. It begins with what was last written, stored or not. */
export function NoteText(props: NoteTextProps) {
  const { note, readDraft, isHidden, hideBubbleMenu, onEditorReady, ...editing } = props
  const { t } = useI18n()
  const stored = noteBody(note)
  const isSaved = useNoteSaveStatus(note.sessionId, status => status === 'saved')
  const [shown, setShown] = useState(() => {
    const draft = readDraft()
    return { stored, content: draft ?? toNoteHtml(stored), isDraft: draft !== null }
  })
  // A draft from before comes back only when it is stored: until then the stored text is an old one, and no news.
  if (stored !== shown.stored && (isSaved || !shown.isDraft)) {
    setShown({ stored, content: toNoteHtml(stored), isDraft: false })
  }
  // What is selected before the user does anything is no choice of theirs: it opens no menu.
  const [hasBegun, setBegun] = useState(false)
  const begin = () => setBegun(true)
  return (
    <div className="note-page__text" hidden={isHidden} onKeyDownCapture={begin} onPointerDownCapture={begin}>
      <NoteEditor
        {...editing}
        sessionId={note.sessionId}
        content={shown.content}
        hideBubbleMenu={hideBubbleMenu || !hasBegun}
        onEditorReady={editor => {
          onEditorReady?.(editor)
          if (editor?.isEditable) beginWriting(editor, t('未命名'))
        }}
      />
    </div>
  )
}
