import { findFormerPlace, identityOf, type NoteElement } from './former-place'
import { ATTACHMENT_CARD_CLASS } from './note-html'

interface ParsedNote {
  innerHTML: string
  children: ArrayLike<NoteElement>
  querySelectorAll(selector: string): ArrayLike<NoteElement>
  insertAdjacentHTML(place: 'beforeend', html: string): void
}

/**
 * A rewritten text with the pictures and cards that its original had. Whoever rewrites sees only words; what else
 * stood between them must not go for that. What is missing comes back where it stood, or else last.
 */
export function keepAttachments(
  original: string,
  rewritten: string,
  parse: (html: string) => ParsedNote,
): string {
  const note = parse(rewritten)
  const attachmentsOf = (note: ParsedNote) =>
    Array.from(note.querySelectorAll(`img, .${ATTACHMENT_CARD_CLASS}`))
  const present = new Map(attachmentsOf(note).map(element => [identityOf(element), element]))
  let latest = 0
  for (const element of attachmentsOf(parse(original))) {
    const copy = present.get(identityOf(element))
    if (copy) copy.outerHTML = element.outerHTML
    else {
      const lines = Array.from(note.children)
      // They keep their order, unless the text has got another one.
      const place = findFormerPlace(element, [...lines.slice(latest), ...lines.slice(0, latest)])
      if (place) place.line.insertAdjacentHTML(place.side, element.outerHTML)
      else note.insertAdjacentHTML('beforeend', element.outerHTML)
    }
    const index = Array.from(note.children).findIndex(line => identityOf(line) === identityOf(element))
    latest = Math.max(latest, index)
  }
  return note.innerHTML
}
