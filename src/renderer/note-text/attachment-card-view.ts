import type { Editor, NodeViewRenderer } from '@tiptap/core'
import type { Node } from '@tiptap/pm/model'
import type { NodeView } from '@tiptap/pm/view'
import { createElement, File, FileSpreadsheet, FileText, type IconNode, Presentation, X } from 'lucide'
import type { DesktopApi } from '#shared/desktop-api'
import type { Translate } from '#shared/i18n/translate'
import { type AttachmentCard, cardAttributes } from './attachment-card'
import { attachmentProblemText } from './attachment-problem'
import './attachment-card.css'

/** What an attachment card needs from its page: a request to open its file, translations and toasts. */
export interface AttachmentCardPage {
  api: Pick<DesktopApi, 'openNoteAttachment'>
  t: Translate
  showToast: (message: string, options?: { subtitle?: string }) => void
}

type IconVariant = 'pdf' | 'word' | 'excel' | 'ppt' | 'text' | 'default'

const ICONS: Record<IconVariant, IconNode> = {
  pdf: FileText,
  word: FileText,
  excel: FileSpreadsheet,
  ppt: Presentation,
  text: FileText,
  default: File,
}

const VARIANTS: Record<string, IconVariant> = {
  ...{ pdf: 'pdf', docx: 'word', doc: 'word', txt: 'text', md: 'text' },
  ...{ xlsx: 'excel', xls: 'excel', csv: 'excel', numbers: 'excel', pptx: 'ppt', ppt: 'ppt', key: 'ppt' },
}

/**
 * The attachment card in an open note: it opens its file and can be removed. It is made of plain DOM
 * elements, since a React component would render again with every keystroke that moves it.
 */
export class AttachmentCardView implements NodeView {
  readonly dom = element('div')
  readonly #editor: Editor
  readonly #position: () => number | undefined
  readonly #page: AttachmentCardPage
  #node: Node

  constructor(editor: Editor, node: Node, position: () => number | undefined, page: AttachmentCardPage) {
    this.#editor = editor
    this.#position = position
    this.#page = page
    this.#node = node
    this.dom.role = 'button'
    this.dom.tabIndex = 0
    this.dom.addEventListener('click', () => void this.#open())
    this.dom.addEventListener('keydown', event => {
      if (event.target !== this.dom || !['Enter', ' '].includes(event.key)) return
      event.preventDefault()
      void this.#open()
    })
    this.#draw()
  }

  update(node: Node): boolean {
    if (node.type !== this.#node.type) return false
    const isSame = node.sameMarkup(this.#node)
    this.#node = node
    if (!isSame) this.#draw()
    return true
  }

  /** Keeps key events on the card, and all events of its button, from the editor. */
  stopEvent(event: Event): boolean {
    return event.type.startsWith('key') || (event.target as Element).closest('button') !== null
  }

  ignoreMutation = () => true

  get #card() {
    return this.#node.attrs as AttachmentCard
  }

  #draw(): void {
    const { t } = this.#page
    const { fileName, mimeType, sizeBytes } = this.#card
    for (const [name, value] of Object.entries(cardAttributes(this.#card))) this.dom.setAttribute(name, value)

    const variant = attachmentIconVariant(fileName, mimeType)
    const icon = element('span', `note-att-card__icon note-att-card__icon--${variant}`)
    icon.append(createElement(ICONS[variant], { 'aria-hidden': 'true' }))

    const name = element('span', 'note-att-card__name', fileName || t('未命名附件'))
    name.title = fileName
    const type = fileName.slice(fileName.lastIndexOf('.') + 1).toUpperCase()
    const details = [sizeBytes ? formatFileSize(sizeBytes) : '', type].filter(Boolean).join(' · ')
    const meta = element('span', 'note-att-card__meta')
    meta.append(name, element('span', 'note-att-card__sub', details))
    // Labels the card for screen readers, which would otherwise also read out the name of its button.
    this.dom.ariaLabel = [name.textContent, details].filter(Boolean).join(', ')

    const remove = element('button', 'note-att-card__remove icon-button')
    remove.type = 'button'
    remove.ariaLabel = t('删除附件')
    remove.append(createElement(X))
    remove.addEventListener('click', event => {
      event.stopPropagation()
      this.#remove()
    })
    this.dom.replaceChildren(icon, meta, remove)
  }

  async #open(): Promise<void> {
    const { attachmentId, sessionId } = this.#card
    if (!attachmentId || !sessionId) return
    const { api, t, showToast } = this.#page
    const answer = await api.openNoteAttachment({ sessionId, attachmentId })
    if (!answer.ok) showToast(t('打开附件失败'), { subtitle: t(attachmentProblemText(answer.reason)) })
  }

  /** Removes the card from the text. The file stays, so that an undo can restore the card. */
  #remove(): void {
    const position = this.#position()
    if (position === undefined) return
    this.#editor.view.dispatch(this.#editor.state.tr.delete(position, position + this.#node.nodeSize))
    this.#editor.view.focus()
  }
}

/** Renders the attachment cards of an editor. The result is the option `withNodeView` of their node. */
export function attachmentCardView(page: AttachmentCardPage): NodeViewRenderer {
  return ({ editor, node, getPos }) => new AttachmentCardView(editor, node, getPos, page)
}

export function attachmentIconVariant(fileName: string, mimeType: string): IconVariant {
  const extension = fileName.slice(fileName.lastIndexOf('.') + 1).toLowerCase()
  if (Object.hasOwn(VARIANTS, extension)) return VARIANTS[extension]!
  return mimeType === 'application/pdf' ? 'pdf' : 'default'
}

function formatFileSize(bytes: number): string {
  const units = ['B', 'KB', 'MB', 'GB']
  const step = Math.min(Math.floor(Math.log2(bytes) / 10), units.length - 1)
  const size = bytes / 1024 ** step
  return `${size.toFixed(step > 0 && size < 10 ? 1 : 0)} ${units[step]}`
}

function element<Tag extends 'div' | 'span' | 'button'>(
  tag: Tag,
  className = '',
  text = '',
): HTMLElementTagNameMap[Tag] {
  return Object.assign(document.createElement(tag), { className, textContent: text })
}
