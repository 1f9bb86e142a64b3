import { Node, type NodeViewRenderer } from '@tiptap/core'
import { ATTACHMENT_CARD_CLASS, ATTACHMENT_CARD_PART_CLASSES } from '#shared/notes/note-html'

export interface AttachmentCard {
  attachmentId: string | null
  sessionId: string | null
  fileName: string
  mimeType: string
  sizeBytes: number | null
}

interface AttachmentCardOptions {
  /** Renders cards that open their file, see `attachmentCardView`. `null` renders plain HTML. */
  withNodeView: NodeViewRenderer | null
}

declare module '@tiptap/core' {
  interface Commands<ReturnType> {
    attachmentCard: {
      insertAttachmentCard(card: AttachmentCard): ReturnType
    }
  }
}

const UNKNOWN_TYPE = 'application/octet-stream'
const [ICON, META, NAME, SUB] = ATTACHMENT_CARD_PART_CLASSES

/** A file of the note other than a picture, shown as a block of its own. */
export const attachmentCard = Node.create<AttachmentCardOptions>({
  name: 'attachmentCard',
  group: 'block',
  atom: true,
  draggable: true,

  addOptions() {
    return { withNodeView: null }
  },

  addAttributes() {
    return {
      attachmentId: { default: null, rendered: false },
      sessionId: { default: null, rendered: false },
      fileName: { default: '', rendered: false },
      mimeType: { default: UNKNOWN_TYPE, rendered: false },
      sizeBytes: { default: null, rendered: false },
    }
  },

  parseHTML() {
    return [
      { tag: `div.${ATTACHMENT_CARD_CLASS}[data-att-id]`, getAttrs: element => ({ ...cardOf(element) }) },
    ]
  },

  renderHTML({ node }) {
    const card = node.attrs as AttachmentCard
    return [
      'div',
      cardAttributes(card),
      ['span', { class: ICON }, '📎'],
      ['span', { class: META }, ['span', { class: NAME }, card.fileName], ['span', { class: SUB }]],
    ]
  },

  addNodeView() {
    return this.options.withNodeView
  },

  addCommands() {
    return {
      insertAttachmentCard:
        card =>
        ({ commands }) =>
          commands.insertContent({ type: this.name, attrs: card }),
    }
  },
})

/** HTML attributes that hold the data of an attachment card. */
export function cardAttributes(card: AttachmentCard): Record<string, string> {
  return {
    class: ATTACHMENT_CARD_CLASS,
    'data-att-id': card.attachmentId ?? '',
    'data-att-session': card.sessionId ?? '',
    'data-file-name': card.fileName,
    'data-mime': card.mimeType,
    'data-size': card.sizeBytes === null ? '' : String(card.sizeBytes),
  }
}

function cardOf(element: HTMLElement): AttachmentCard {
  const read = (name: string) => element.getAttribute(name) || null
  return {
    attachmentId: read('data-att-id'),
    sessionId: read('data-att-session'),
    fileName: read('data-file-name') ?? '',
    mimeType: read('data-mime') ?? UNKNOWN_TYPE,
    sizeBytes: Number(read('data-size')) || null,
  }
}
