import { ATTACHMENT_CARD_CLASS } from './note-html'

interface ParsedNote {
  innerHTML: string
  children: ArrayLike<NoteElement>
  querySelectorAll(selector: string): ArrayLike<NoteElement>
  insertAdjacentHTML(place: 'beforeend', html: string): void
}

interface NoteElement {
  textContent: string | null
  outerHTML: string
  previousElementSibling: NoteElement | null
  getAttribute(name: string): string | null
  insertAdjacentHTML(place: 'afterend', html: string): void
}

/**
 * A rewritten text with the pictures and cards that its original had. Whoever rewrites sees only words; what else
 * stood between them must not go for that. What is missing comes below the line that it followed, or else last.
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
  for (const element of attachmentsOf(parse(original))) {
    const copy = present.get(identityOf(element))
    const lineAbove = element.previousElementSibling
    const place = lineAbove && Array.from(note.children).find(line => isSameLine(line, lineAbove))
    if (copy) copy.outerHTML = element.outerHTML
    else if (place) place.insertAdjacentHTML('afterend', element.outerHTML)
    else note.insertAdjacentHTML('beforeend', element.outerHTML)
  }
  return note.innerHTML
}

const identityOf = (element: NoteElement) =>
  element.getAttribute('data-att-id') ?? element.getAttribute('src')

function isSameLine(line: NoteElement, other: NoteElement): boolean {
  return identityOf(line) === identityOf(other) && line.textContent?.trim() === other.textContent?.trim()
}
