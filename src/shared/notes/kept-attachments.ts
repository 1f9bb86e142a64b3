import { ATTACHMENT_CARD_CLASS } from './note-html'

interface ParsedNote {
  querySelectorAll(selector: string): ArrayLike<NoteElement>
}

interface NoteElement {
  outerHTML: string
  getAttribute(name: string): string | null
}

/**
 * A rewritten text with the pictures and cards that its original had. Whoever rewrites sees only words; what else
 * stood between them must not go for that. It comes last, in its old order.
 */
export function keepAttachments(
  original: string,
  rewritten: string,
  parse: (html: string) => ParsedNote,
): string {
  const attachmentsOf = (html: string) =>
    Array.from(parse(html).querySelectorAll(`img, .${ATTACHMENT_CARD_CLASS}`))
  const present = new Set(attachmentsOf(rewritten).map(identityOf))
  const missing = attachmentsOf(original).filter(element => !present.has(identityOf(element)))
  return rewritten + missing.map(element => element.outerHTML).join('')
}

const identityOf = (element: NoteElement) =>
  element.getAttribute('data-att-id') ?? element.getAttribute('src')
