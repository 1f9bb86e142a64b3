import type { Editor } from '@tiptap/core'
import { type ComponentProps, useState } from 'react'
import type { NoteEntry } from '#shared/notes/records'
import { useI18n } from '../../base/i18n'
import { toNoteHtml } from '../../note-text/conversion'
import { NoteEditor } from '../editor/NoteEditor'
import { noteBody } from './note-facts'

interface NoteTextProps extends Omit<ComponentProps<typeof NoteEditor>, 'sessionId' | 'content'> {
  note: NoteEntry
  /** Whether the stored text is the newest one. */
  isSaved: boolean
  /** What the user has written and nobody has stored yet. */
  readDraft: () => string | null
  /** Something else stands in its place. It keeps its cursor, and what can be undone. */
  isHidden: boolean
}

/** The note in its editor. It begins with what was last written, stored or not. */
export function NoteText(props: NoteTextProps) {
  const { note, isSaved, readDraft, isHidden, hideBubbleMenu, onEditorReady, ...editing } = props
  const { t } = useI18n()
  const stored = noteBody(note)
  const [shown, setShown] = useState(() => ({ stored, content: readDraft() ?? toNoteHtml(stored) }))
  // A draft that is being stored comes back only later: until then the stored text is an old one, and no news.
  if (isSaved && stored !== shown.stored) setShown({ stored, content: toNoteHtml(stored) })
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

/** Puts the cursor behind the title; the name that a new note was given is selected, for the first words to replace it. */
function beginWriting(editor: Editor, untitledName: string): void {
  const { doc } = editor.state
  const title = doc.firstChild
  const end = title?.isTextblock ? title.nodeSize - 1 : 1
  const isNew = title?.type.name === 'heading' && doc.textContent === title.textContent
  const from = isNew && title.textContent.startsWith(untitledName) ? 1 : end
  editor.chain().setTextSelection({ from, to: end }).focus(null, { scrollIntoView: false }).run()
}
