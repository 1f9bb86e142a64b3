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

/** Returns the HTML of a new note from the agent's title and text. */
export function agentNoteHtml({ title = '', content = '' }: { title?: string; content?: string }): string {
  const body = readAgentText(content)
  const hasTitle = !title.trim() || body.startsWith('<h1>')
  return (hasTitle ? body : withHeading(body, headingOf(title))) || EMPTY_PARAGRAPH
}

/**
 * Returns a note's HTML for the agent, which may write it back with changes: without markup that only the
 * editor needs.
 */
export function readableNoteHtml(stored: string): string {
  return plainNoteHtml(stored, stored)
}

/**
 * Returns the HTML of a note after the agent has rewritten all of it or one part. The heading, pictures and
 * files that the agent's text leaves out are kept.
 */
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

/** Returns the HTML of a note with a new title. */
export function renamedNoteHtml(stored: string, title: string): string {
  const body = storedMarkup(stored)
  const old = HEADING.exec(body)
  // The first heading is the title of the note, even if there is text above it.
  if (old && old.index > 0) return body.replace(HEADING, () => headingOf(title))
  return withHeading(body.slice(old?.[0].length), headingOf(title))
}

/** Returns the HTML of a note. Old notes are stored as plain text or Markdown. */
export function storedMarkup(stored: string): string {
  return isMarkup(stored) ? stored : readAgentText(stored)
}

function headingOf(title: string): string {
  const words = title.replace(/^\s*#{1,6} |\*\*/g, '').replace(/\s+/g, ' ')
  return `<h1>${escapeHtml(words.trim())}</h1>`
}

/** Puts the heading above the text, and removes the first line of the text if it repeats the heading. */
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
