/// <reference path="../web/domino.d.ts" />
import { createDocument } from '@mixmark-io/domino'
import { keepAttachments } from '#shared/notes/kept-attachments'
import { escapeHtml } from '#shared/notes/markdown-renderer'
import { isMarkup } from '#shared/text/html'
import { htmlToPlainText } from '#shared/text/html-to-text'
import { findPart, isEndless, partsOfNote } from './note-parts'
import { plainNoteHtml, readAgentText } from './read-agent-text'

const EMPTY_PARAGRAPH = '<p></p>'
const HEADING = /<h1(?:\s[^>]*)?>.*?<\/h1>/is

/** The body of a note that the agent writes. */
export function agentNoteHtml({ title = '', content = '' }: { title?: string; content?: string }): string {
  const body = readAgentText(content)
  const hasTitle = !title.trim() || body.startsWith('<h1>')
  return (hasTitle ? body : withHeading(body, headingOf(title))) || EMPTY_PARAGRAPH
}

/** What the agent gets to read of a note, and will write back: its markup without what only the editor needs. */
export function readableNoteHtml(stored: string): string {
  return plainNoteHtml(stored, stored)
}

/** The body of a note that the agent rewrites, whole or in a part. What it says nothing of stays. */
export function rewrittenNoteHtml(
  stored: string,
  { content, part }: { content: string; part?: number },
): string {
  const parts = partsOfNote(storedMarkup(stored))
  if (part === undefined && parts.length > 1) {
    throw new Error(
      `This note has ${parts.length} parts, of which read_note gives one at a time. Pass the part that content replaces.`,
    )
  }
  const original = findPart(parts, part ?? 1)
  if (isEndless(original)) throw new Error('This part is too long to be rewritten. Create another note.')
  let body = keepAttachments(
    readableNoteHtml(original),
    readAgentText(content, original),
    html => createDocument(html, true).body,
  )
  const heading = HEADING.exec(original)?.[0]
  if (heading && !body.startsWith('<h1>') && !body.includes(heading)) body = withHeading(body, heading)
  return parts.with((part ?? 1) - 1, body).join('') || EMPTY_PARAGRAPH
}

/** The body of a note under another title. */
export function renamedNoteHtml(stored: string, title: string): string {
  const body = storedMarkup(stored)
  const old = HEADING.exec(body)
  // Somewhere below it is the note's title all the same.
  if (old && old.index > 0) return body.replace(HEADING, () => headingOf(title))
  return withHeading(body.slice(old?.[0].length), headingOf(title))
}

/** Old notes are plain text or Markdown. */
export function storedMarkup(stored: string): string {
  return isMarkup(stored) ? stored : readAgentText(stored)
}

function headingOf(title: string): string {
  const words = title.replace(/^\s*#{1,6} |\*\*/g, '').replace(/\s+/g, ' ')
  return `<h1>${escapeHtml(words.trim())}</h1>`
}

/** The text of a note begins with its heading, and so does what the agent makes of it: it isn't said twice. */
function withHeading(body: string, heading: string): string {
  const firstLine = /^<(p|h\d)>.*?<\/\1>/s.exec(body)?.[0] ?? ''
  const isRepeated = wordsOf(firstLine) === wordsOf(heading)
  return heading + (body.slice(isRepeated ? firstLine.length : 0) || EMPTY_PARAGRAPH)
}

const wordsOf = (html: string) =>
  htmlToPlainText(html)
    .toLowerCase()
    .replace(/[\s:：]+/g, ' ')
    .trim()
