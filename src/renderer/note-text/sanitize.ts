import createDOMPurify from 'dompurify'
import { renderNoteMarkdown } from '#shared/notes/markdown-renderer'
import {
  ATTACHMENT_CARD_ATTRIBUTES,
  ATTACHMENT_CARD_CLASS,
  ATTACHMENT_CARD_PART_CLASSES,
  ATTACHMENT_IMAGE_CLASS,
  codeLanguageClass,
  isPositiveIntegerText,
  isSafeNoteImageSrc,
  isSafeNoteLinkHref,
  NOTE_HTML_ALLOWED_TAGS,
} from '#shared/notes/note-html'

// A separate DOMPurify instance: its hook must not run when other code sanitises HTML.
const purifier = createDOMPurify(window)
purifier.addHook('afterSanitizeAttributes', keepNoteAttributes)

const OPTIONS = {
  ALLOWED_TAGS: NOTE_HTML_ALLOWED_TAGS,
  ALLOWED_ATTR: [
    ...['start', 'href', 'data-type', 'data-checked', 'class', 'src', 'alt', 'title', 'colspan', 'rowspan'],
    ...ATTACHMENT_CARD_ATTRIBUTES,
  ],
  ALLOW_DATA_ATTR: false,
  ALLOW_ARIA_ATTR: false,
  ALLOWED_URI_REGEXP: /^(?:(?:https?|mailto|tel|nuv-note-attachment):|[^a-z]|[a-z+.-]+(?:[^a-z+.\-:]|$))/i,
  // These attributes hold no addresses: a file name like "Report: final.pdf" would be removed as an address
  // with an unknown scheme.
  ADD_URI_SAFE_ATTR: ATTACHMENT_CARD_ATTRIBUTES,
}

/** Reduces HTML to what a note can hold. The text of removed elements stays, but not scripts, styles etc. */
export function sanitizeNoteHtml(html: string): string {
  return html && unwrapNoteContainers(purifier.sanitize(html, OPTIONS))
}

export function renderSanitizedMarkdown(markdown: string): string {
  return sanitizeNoteHtml(renderNoteMarkdown(markdown))
}

function keepNoteAttributes(element: Element): void {
  switch (element.localName) {
    case 'a':
      // Removes the class of a link, with which it could look like a part of the application.
      element.removeAttribute('class')
      if (!isSafeNoteLinkHref(element.getAttribute('href'))) element.removeAttribute('href')
      break
    case 'img':
      if (!isSafeNoteImageSrc(element.getAttribute('src'))) element.remove()
      else keepClass(element, classOf(element, [ATTACHMENT_IMAGE_CLASS]))
      break
    case 'div':
    case 'span':
      // Leaves `div` and `span` elements as they are: `unwrapNoteContainers` cleans them later.
      break
    case 'code':
      keepClass(element, codeLanguageClass(element.getAttribute('class')))
      break
    default:
      element.removeAttribute('class')
      for (const name of ['colspan', 'rowspan']) {
        if (!isPositiveIntegerText(element.getAttribute(name))) element.removeAttribute(name)
      }
  }
}

/** Removes all `div` and `span` elements that are not part of an attachment card, but keeps their content. */
export function unwrapNoteContainers(html: string): string {
  const { body } = new DOMParser().parseFromString(html, 'text/html')
  // Cleans inner elements before outer ones, by starting at the end of the document.
  for (const element of [...body.querySelectorAll('div, span')].reverse()) {
    const isBox = element.localName === 'div'
    const kept = classOf(element, isBox ? [ATTACHMENT_CARD_CLASS] : ATTACHMENT_CARD_PART_CLASSES)
    if (!kept) {
      element.replaceWith(...element.childNodes)
      continue
    }
    keepClass(element, kept)
    if (isBox) removeInvalidCardData(element)
  }
  return body.innerHTML
}

function removeInvalidCardData(card: Element): void {
  for (const name of ATTACHMENT_CARD_ATTRIBUTES) {
    const value = card.getAttribute(name) ?? ''
    const isValid =
      value.length <= 512 &&
      // biome-ignore lint/suspicious/noControlCharactersInRegex: finds card data with control characters
      !/[\x00-\x1f<>]/.test(value) &&
      // Allows quotation marks only in names of files, as in "John's report".
      (name === 'data-file-name' || !/["'`]/.test(value))
    if (!isValid || (name === 'data-size' && !/^\d*$/.test(value))) card.removeAttribute(name)
  }
}

function classOf(element: Element, classes: string[]): string | null {
  return classes.find(name => element.classList.contains(name)) ?? null
}

function keepClass(element: Element, name: string | null): void {
  if (name) element.setAttribute('class', name)
  else element.removeAttribute('class')
}
