// The words of a note, without the package of the editor: lists, searches and copies have no time to wait for it.
import { BoundedMap } from '#shared/bounded-map'
import {
  blocksToLines,
  decodeCharacterReferences,
  htmlToText,
  stripAttachmentMarkup,
} from '#shared/text/html'

const PLAIN_TEXT_CACHE_LIMIT = 1200
const plainTexts = new BoundedMap<string, string>(PLAIN_TEXT_CACHE_LIMIT)

/** What is listed and searched: one line a block, nothing of attachments. */
export function notePlainText(body: string): string {
  const known = plainTexts.get(body)
  if (known !== undefined) return known
  const text = /[<&]/.test(body) ? withoutMarkup(body) : body.trim()
  plainTexts.set(body, text)
  return text
}

/** The first line that says something; empty when there is none. */
export function noteTitleLine(body: string): string {
  return /\S.*/.exec(notePlainText(body))?.[0].trim() ?? ''
}

/** What is copied and counted: attachments are there by name. */
export function noteHtmlToText(html: string): string {
  return html.includes('<') ? htmlToText(html) : html
}

/** Whether a body is nothing but empty lines. An empty list is something: the user has begun it. */
export function isEmptyNote(html: string): boolean {
  return html.replaceAll('<p></p>', '').trim() === ''
}

function withoutMarkup(html: string): string {
  const lines = blocksToLines(stripAttachmentMarkup(html, ' ')).replace(/\n{3,}/g, '\n\n')
  return decodeCharacterReferences(lines).trim()
}
