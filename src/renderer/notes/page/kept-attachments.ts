import { ATTACHMENT_CARD_CLASS } from '#shared/notes/note-html'

/**
 * A rewritten text with the pictures and cards that its original had. Whoever rewrites sees only words; what else
 * stood between them must not go for that. It comes last, in its old order.
 */
export function withAttachmentsOf(original: string, rewritten: string): string {
  const present = new Set(attachmentsOf(rewritten).map(identityOf))
  const missing = attachmentsOf(original).filter(element => !present.has(identityOf(element)))
  return rewritten + missing.map(element => element.outerHTML).join('')
}

function attachmentsOf(html: string): Element[] {
  const { body } = new DOMParser().parseFromString(html, 'text/html')
  return [...body.querySelectorAll(`img, .${ATTACHMENT_CARD_CLASS}`)]
}

const identityOf = (element: Element) => element.getAttribute('data-att-id') ?? element.getAttribute('src')
