import { createDocument } from '@tiptap/core'
import type { Node, ParseOptions, Schema } from '@tiptap/pm/model'

/** Parses the HTML of a stored note into an editor document. */
export function readNote(html: string, schema: Schema): Node {
  return createDocument(html, schema, readingOptions(html))
}

/**
 * Options for parsing the HTML of a note. HTML from an editor has no line breaks outside code, and its blanks
 * were typed: they are kept. HTML with line breaks may be indented, so blanks there may only arrange the
 * markup.
 */
export function readingOptions(html: string): ParseOptions {
  const isFromEditor = !html.replace(/<pre\b.*?<\/pre>/gs, '').includes('\n')
  return { preserveWhitespace: isFromEditor }
}
