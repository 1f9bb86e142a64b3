import { findFormerPlace, identityOf, type NoteElement } from './former-place'
import { ATTACHMENT_CARD_CLASS } from './note-html'

interface ParsedNote {
  innerHTML: string
  children: ArrayLike<NoteElement>
  querySelectorAll(selector: string): ArrayLike<NoteElement>
  insertAdjacentHTML(place: 'beforeend', html: string): void
}

/**
 * Puts the pictures and attachment cards of a note back into its rewritten text. The AI that rewrites a note
 * gets only its words, so they would be lost. A missing attachment returns to its old place, or to the end if
 * that can't be found.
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
      // Looks for the place behind the previous attachment first, so that attachments keep their order.
      const place = findFormerPlace(element, [...lines.slice(latest), ...lines.slice(0, latest)])
      if (place) place.line.insertAdjacentHTML(place.side, element.outerHTML)
      else note.insertAdjacentHTML('beforeend', element.outerHTML)
    }
    const index = Array.from(note.children).findIndex(line => identityOf(line) === identityOf(element))
    latest = Math.max(latest, index)
  }
  return note.innerHTML
}
