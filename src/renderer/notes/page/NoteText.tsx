import type { Editor } from '@tiptap/core'
import { type ComponentProps, useState } from 'react'
import type { NoteEntry } from '#shared/notes/records'
import { toNoteHtml } from '../../note-text/conversion'
import { NoteEditor } from '../editor/NoteEditor'
import { noteBody } from './note-facts'

interface NoteTextProps extends Omit<ComponentProps<typeof NoteEditor>, 'sessionId' | 'content'> {
  note: NoteEntry
  /** Whether the stored text is the newest one. */
  isSaved: boolean
  /** What the user has written and nobody has stored yet. */
  readDraft: () => string | null | undefined
}

/** The note in its editor. It begins with what was last written, stored or not. */
export function NoteText({ note, isSaved, readDraft, ...editor }: NoteTextProps) {
  const stored = noteBody(note)
  const [shown, setShown] = useState(() => ({ stored, content: readDraft() ?? toNoteHtml(stored) }))
  // A draft that is being stored comes back only later: until then the stored text is an old one, and no news.
  if (isSaved && stored !== shown.stored) setShown({ stored, content: toNoteHtml(stored) })
  return <NoteEditor sessionId={note.sessionId} content={shown.content} {...editor} />
}

/** Where the next word of a note belongs that was just opened: behind its title. */
export function focusTitle(editor: Editor): void {
  const title = editor.state.doc.firstChild
  editor.commands.focus(title?.isTextblock ? title.nodeSize - 1 : 'start', { scrollIntoView: false })
}
