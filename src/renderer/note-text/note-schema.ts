import type { AnyExtension } from '@tiptap/core'
import { Image } from '@tiptap/extension-image'
import { TaskItem, TaskList } from '@tiptap/extension-list'
import { TableKit } from '@tiptap/extension-table'
import { StarterKit } from '@tiptap/starter-kit'
import { ATTACHMENT_IMAGE_CLASS } from '#shared/notes/note-html'

/**
 * What a note can hold, for every editor of notes, but for code blocks and attachment cards: those look different where
 * somebody writes.
 */
export const noteSchema: AnyExtension[] = [
  StarterKit.configure({
    codeBlock: false,
    trailingNode: false,
    link: {
      openOnClick: false,
      autolink: false,
      markdownLinks: true,
      // Note HTML has none of the attributes that the package adds for web sites.
      HTMLAttributes: { target: null, rel: null },
    },
  }),
  TaskList,
  TaskItem.configure({ nested: true }),
  TableKit.configure({ table: { resizable: false } }),
  Image.configure({ HTMLAttributes: { class: ATTACHMENT_IMAGE_CLASS } }),
]
