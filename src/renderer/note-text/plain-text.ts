// The words of a note, without the package of the editor: lists, searches and copies have no time to wait for it.
import { BoundedMap } from '#shared/bounded-map'
import { htmlToPlainText } from '#shared/text/html-to-text'

const PLAIN_TEXT_CACHE_LIMIT = 1200
const plainTexts = new BoundedMap<string, string>(PLAIN_TEXT_CACHE_LIMIT)

/** What is listed and searched: one line a block, nothing of attachments. */
export function notePlainText(body: string): string {
  const known = plainTexts.get(body)
  if (known !== undefined) return known
  const text = htmlToPlainText(body)
  plainTexts.set(body, text)
  return text
}

/** The first line that says something; empty when there is none. */
export function noteTitleLine(body: string): string {
  const firstLine = (html: string) => /\S.*/.exec(notePlainText(html))?.[0].trim() ?? ''
  return firstLine(noteOpening(body)) || firstLine(body)
}

const EXCERPT_CHARS = 160

/** The beginning of what follows the title, in one line. */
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

/** Two items of a list must not read as one sentence. */
function gapBehind(text: string): string {
  if (!text) return ''
  return /[.,:;!?…。，：；！？、]$/.test(text) ? ' ' : ' · '
}

const OPENING_CHARS = 8000

/** The first blocks of a long note, which is read for the list each time that it was saved; a shorter one whole. */
function noteOpening(body: string): string {
  if (body.length <= OPENING_CHARS) return body
  const opening = body.slice(0, OPENING_CHARS)
  const end = Math.max(opening.lastIndexOf('</p>'), opening.lastIndexOf('</h2>'))
  // A card must not be cut in two.
  return end < 0 || opening.includes('<div') ? body : opening.slice(0, end)
}

/** Whether a body is nothing but empty lines. An empty list is something: the user has begun it. */
export function isEmptyNote(html: string): boolean {
  return html.replaceAll('<p></p>', '').trim() === ''
}
