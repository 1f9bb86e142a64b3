/// <reference path="../web/domino.d.ts" />
import { createDocument } from '@mixmark-io/domino'
import sanitizeHtml from 'sanitize-html'
import { keepAttachments } from '#shared/notes/kept-attachments'
import { escapeHtml } from '#shared/notes/markdown-renderer'
import { isUnsafeUrl, NOTE_HTML_ALLOWED_TAGS } from '#shared/notes/note-html'
import { noteHeading } from '#shared/notes/note-title'

/** The body of a note from what the agent writes: plain text, of which each line becomes a paragraph, or HTML. */
export function agentNoteHtml({ title = '', content = '' }: { title?: string; content?: string }): string {
  const heading = title.trim()
  const body = isHtml(content) ? sanitizeAgentHtml(content).trim() : paragraphs(content, heading)
  if (!heading || /^<h1[\s>]/i.test(body)) return body || EMPTY_PARAGRAPH
  return `<h1>${escapeHtml(heading)}</h1>${body || EMPTY_PARAGRAPH}`
}

/** The body of a note that the agent rewrites. */
export function rewrittenNoteHtml(original: string, content: string): string {
  const rewritten = agentNoteHtml({ title: noteHeading(original), content })
  return keepAttachments(original, rewritten, html => createDocument(html, true).body)
}

const EMPTY_PARAGRAPH = '<p></p>'

/** An end tag tells HTML from a text that speaks of "List<String>" or of "a < b". */
function isHtml(text: string): boolean {
  return /<\/[a-z][^<>]*>|<(?:br|hr|img)\b[^<>]*>/i.test(text)
}

/** The text of a note begins with its heading, and so does what the agent makes of it: it isn't said twice. */
function paragraphs(text: string, heading: string): string {
  const lines = text
    .split(/[\r\n]+/)
    .map(line => line.trim())
    .filter(Boolean)
  const body = lines[0] === heading ? lines.slice(1) : lines
  return body.map(line => `<p>${escapeHtml(line)}</p>`).join('')
}

/**
 * What the agent writes may stem from any web page. Script and what embeds other documents goes with its content, of
 * other unknown elements the text stays.
 */
export function sanitizeAgentHtml(html: string): string {
  return sanitizeHtml(html, {
    allowedTags: [...sanitizeHtml.defaults.allowedTags, ...NOTE_HTML_ALLOWED_TAGS],
    nonTextTags: ['script', 'style', 'iframe', 'object', 'embed'],
    allowedAttributes: false,
    // Addresses are judged below, whatever the attribute.
    allowedSchemesAppliedToAttributes: [],
    transformTags: { '*': (tagName, attributes) => ({ tagName, attribs: withoutScript(attributes) }) },
  })
}

function withoutScript(attributes: Record<string, string>): Record<string, string> {
  const kept = Object.entries(attributes).filter(([name]) => !/^on/i.test(name))
  return Object.fromEntries(kept.map(([name, value]) => [name, isUnsafeUrl(value) ? '#' : value]))
}
