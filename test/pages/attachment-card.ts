import { Editor } from '@tiptap/core'
import { CodeBlock } from '@tiptap/extension-code-block'
import '../../src/renderer/styles/base.css'
import { attachmentCard } from '../../src/renderer/note-text/attachment-card'
import { attachmentCardView } from '../../src/renderer/note-text/attachment-card-view'
import { noteSchema } from '../../src/renderer/note-text/note-schema'

const told: string[] = []
const cardPage = {
  api: {
    openNoteAttachment: async ({ sessionId, attachmentId }: { sessionId: string; attachmentId: string }) => {
      told.push(`open ${sessionId}/${attachmentId}`)
      return attachmentId === 'lost' ? { ok: false, reason: 'file-missing' } : { ok: true }
    },
  },
  t: (text: string) => text,
  showToast: (message: string, { subtitle }: { subtitle?: string } = {}) =>
    void told.push(`${message}: ${subtitle}`),
}

let editor: Editor | undefined

export function show(content: string, editable = true): void {
  editor?.destroy()
  const withNodeView = attachmentCardView(cardPage as never)
  editor = new Editor({
    element: document.body,
    extensions: [...noteSchema, CodeBlock, attachmentCard.configure({ withNodeView })],
    content,
    editable,
  })
}

export const blocks = () => [...document.querySelectorAll('.tiptap > *')].map(block => block.textContent)
export const canRemove = () => document.querySelector('.note-att-card__remove')!.checkVisibility()
export const undo = () => editor!.commands.undo()
export const whatWasTold = () => told.splice(0)
export const focusCard = () => document.querySelector<HTMLElement>('.note-att-card')!.focus()
