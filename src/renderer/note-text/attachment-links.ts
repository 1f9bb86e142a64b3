import { ATTACHMENT_SCHEME, parseAttachmentUrl } from '#shared/notes/attachment-url'
import type { NoteAttachment } from '#shared/notes/records'
import { cardAttributes } from './attachment-card'

/**
 * Replaces links to files of the note by attachment cards. A paragraph with nothing but the link is replaced
 * as a whole. Anywhere else the text of the link stays, and the card goes below it.
 */
export function replaceAttachmentLinks(html: string, attachments: NoteAttachment[]): string {
  if (!html.includes(`href="${ATTACHMENT_SCHEME}:`)) return html
  const { body } = new DOMParser().parseFromString(html, 'text/html')
  const latestCards = new Map<Element, Element>()
  for (const link of body.querySelectorAll('a')) {
    const address = parseAttachmentUrl(link.getAttribute('href'))
    const file = attachments.find(({ id }) => id === address?.attachmentId)
    if (!address || !file) continue
    const card = document.createElement('div')
    const attributes = cardAttributes({ ...file, attachmentId: file.id, sessionId: address.sessionId })
    for (const [name, value] of Object.entries(attributes)) card.setAttribute(name, value)

    const block = link.closest('table') ?? link.closest('p, li, h1, h2, h3, h4, h5, h6') ?? link
    const latest = latestCards.get(block)
    if (block.matches('li') && !latest) block.append(card)
    else (latest ?? block).after(card)
    latestCards.set(block, card)
    if (block.matches('p') && block.textContent === link.textContent) block.remove()
    else link.replaceWith(...link.childNodes)
  }
  return body.innerHTML
}
