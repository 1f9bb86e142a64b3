// Extracts plain text without the editor package: lists, searches and copies can't wait until that is loaded.
import { BoundedMap } from '#shared/bounded-map'
import { htmlToPlainText } from '#shared/text/html-to-text'

const PLAIN_TEXT_CACHE_LIMIT = 1200
const plainTexts = new BoundedMap<string, string>(PLAIN_TEXT_CACHE_LIMIT)

/** The text of a note for lists and searches: a line for each block, without attachments. */
export function notePlainText(body: string): string {
  const known = plainTexts.get(body)
  if (known !== undefined) return known
  const text = htmlToPlainText(body)
  plainTexts.set(body, text)
  return text
}

/** The first line that is not blank; empty when there is none. */
export function noteTitleLine(body: string): string {
  const firstLine = (html: string) => /\S.*/.exec(notePlainText(html))?.[0].trim() ?? ''
  return firstLine(noteOpening(body)) || firstLine(body)
}

const EXCERPT_CHARS = 160

/** The beginning of the text below the title, on one line. */
export function noteExcerpt(body: string): string {
  const excerpt = excerptOf(notePlainText(noteOpening(body)))
  return excerpt.length < EXCERPT_CHARS ? excerptOf(notePlainText(body)) : excerpt
}

function excerptOf(text: string): string {
  let excerpt = ''
  let isTitle = true
  for (const [line] of text.matchAll(/\S.*/g)) {
    if (!isTitle) excerpt += gapBehind(excerpt) + line.trim()
    isTitle = false
    if (excerpt.length >= EXCERPT_CHARS) break
  }
  return excerpt.slice(0, EXCERPT_CHARS)
}

/** Separator between two lines of an excerpt. Without it, two items of a list would read as one sentence. */
function gapBehind(text: string): string {
  if (!text) return ''
  return /[.,:;!?…。，：；！？、]$/.test(text) ? ' ' : ' · '
}

const OPENING_CHARS = 8000

/**
 * The first blocks of a long note, or the whole of a shorter one. The list reads them again after each save,
 * which would take too long with all of a long note.
 */
function noteOpening(body: string): string {
  if (body.length <= OPENING_CHARS) return body
  const opening = body.slice(0, OPENING_CHARS)
  const end = Math.max(opening.lastIndexOf('</p>'), opening.lastIndexOf('</h2>'))
  // Never cut an attachment card in two.
  return end < 0 || opening.includes('<div') ? body : opening.slice(0, end)
}

/** Whether a note has only empty lines. An empty list counts as content, since the user has started it. */
export function isEmptyNote(html: string): boolean {
  return html.replaceAll('<p></p>', '').trim() === ''
}
