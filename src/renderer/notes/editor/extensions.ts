import type { AnyExtension } from '@tiptap/core'
import { Placeholder } from '@tiptap/extensions'
import { attachmentCard } from '../../note-text/attachment-card'
import { noteSchema } from '../../note-text/note-schema'
import { highlightedCodeBlock } from './code-highlighting'
import { markdownPaste } from './markdown-paste'
import { roomBelow } from './room-below'

interface NoteEditorExtensionOptions {
  /** Stands in an empty note; a function is asked each time it is drawn. */
  placeholder?: string | (() => string)
}

export function noteEditorExtensions({ placeholder = '' }: NoteEditorExtensionOptions = {}): AnyExtension[] {
  return [
    ...noteSchema,
    highlightedCodeBlock,
    attachmentCard,
    markdownPaste,
    Placeholder.configure({ placeholder }),
    roomBelow,
  ]
}
