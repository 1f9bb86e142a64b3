import type { AnyExtension } from '@tiptap/core'
import { Image } from '@tiptap/extension-image'
import { TaskItem, TaskList } from '@tiptap/extension-list'
import { TableKit } from '@tiptap/extension-table'
import { Placeholder } from '@tiptap/extensions'
import { Markdown } from '@tiptap/markdown'
import { StarterKit } from '@tiptap/starter-kit'
import { ATTACHMENT_IMAGE_CLASS } from '#shared/notes/note-html'
import { highlightedCodeBlock } from './code-highlighting'
import { markdownPaste } from './markdown-paste'
import { roomBelow } from './room-below'

interface NoteEditorExtensionOptions {
  /** Read each time it is drawn. */
  placeholder?: string | (() => string)
}

export function noteEditorExtensions({ placeholder = '' }: NoteEditorExtensionOptions = {}): AnyExtension[] {
  return [
    StarterKit.configure({
      codeBlock: false,
      trailingNode: false,
      link: { openOnClick: false, autolink: false },
    }),
    TaskList,
    TaskItem.configure({ nested: true }),
    TableKit.configure({ table: { resizable: false } }),
    highlightedCodeBlock,
    Markdown,
    markdownPaste,
    Image.configure({ HTMLAttributes: { class: ATTACHMENT_IMAGE_CLASS } }),
    Placeholder.configure({ placeholder }),
    roomBelow,
  ]
}
