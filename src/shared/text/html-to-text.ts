// Converts note HTML to plain text. Each block starts on a new line, but in a table only each row does. There
// is at most one empty line between two blocks.
import { decodeCharacterReferences, isMarkup, stripAttachmentMarkup } from './html'
import { LineWriter } from './line-writer'

/**
 * Returns the text for other applications, with the signs of lists and the names of attached files. Plain
 * text is returned unchanged.
 */
export function htmlToText(html: string): string {
  return isMarkup(html) ? read(html, { hasSigns: true }).trimEnd() : html
}

/** Returns only the words, without signs of lists and without attachments: for search, titles and counts. */
export function htmlToPlainText(html: string): string {
  return read(stripAttachmentMarkup(html), { hasSigns: false }).trim()
}

export function htmlToSingleLineText(html: string): string {
  return htmlToPlainText(html).replace(/\s+/g, ' ')
}

const LINES = ['p', 'h1', 'h2', 'h3', 'h4', 'h5', 'h6']
const BOXES = ['div', 'blockquote', 'pre', 'ul', 'ol', 'li', 'table', 'tr']
/** Tags that end a line, even an empty one. */
const LINE_ENDS = new Set(['br', ...LINES.map(name => `/${name}`)])
const BETWEEN_LINES = new Set([...LINES, ...BOXES, ...BOXES.map(name => `/${name}`)])

function read(html: string, { hasSigns }: { hasSigns: boolean }): string {
  const writer = new LineWriter()
  // Keeps the line breaks of old notes, which are plain text, and those inside `pre` elements.
  let keepsLines = !isMarkup(html)

  const readText = (text: string) => {
    const words = keepsLines ? text : unwrapped(text, writer.isBetweenLines)
    if (words) writer.write(words)
  }

  const readTag = (tag: string) => {
    const name = (tag.startsWith('/') ? tag : tag.split(/\W/, 1)[0]!).toLowerCase()
    if (LINE_ENDS.has(name)) writer.endLine()
    else if (BETWEEN_LINES.has(name)) writer.endOpenLine()
    switch (name) {
      case 'pre':
      case '/pre':
        keepsLines = name === 'pre'
        break
      case 'ul':
        if (hasSigns) writer.beginList(null)
        break
      case 'ol':
        if (hasSigns) writer.beginList(Number(tag.match(/\bstart="(\d+)"/)?.[1] ?? 1))
        break
      case 'li':
        writer.beginItem(checkbox(tag))
        break
      case '/ul':
      case '/ol':
        writer.endList()
        break
      case 'tr':
        writer.beginRow()
        break
      case '/td':
      case '/th':
        writer.endCell()
        break
      case '/tr':
        writer.endRow()
        break
    }
  }

  let place = 0
  for (;;) {
    const tag = html.indexOf('<', place)
    const end = tag < 0 ? -1 : html.indexOf('>', tag)
    if (end < 0) break
    readText(html.slice(place, tag))
    readTag(html.slice(tag + 1, end))
    place = end + 1
  }
  readText(html.slice(place))
  return decodeCharacterReferences(writer.toString())
}

/** Replaces the line breaks of HTML source with blanks, or removes one at the start of a line of text. */
function unwrapped(text: string, isBetweenLines: boolean): string {
  if (!text.includes('\n')) return text
  return text.replace(/[ \t\r]*\n[ \t]*/g, (_, place) => (isBetweenLines && place === 0 ? '' : ' '))
}

function checkbox(item: string): string {
  if (item.includes('data-checked="true"')) return '[x] '
  return item.includes('data-type="taskItem"') ? '[ ] ' : ''
}
