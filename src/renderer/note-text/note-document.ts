import { createDocument } from '@tiptap/core'
import type { Node, ParseOptions, Schema } from '@tiptap/pm/model'

/** A stored note as its editor has it. */
export function readNote(html: string, schema: Schema): Node {
  return createDocument(html, schema, readingOptions(html))
}

/**
 * An editor writes blanks as somebody typed them, and no line breaks but those of code. Whoever breaks the lines of the markup
 * may have indented it, too.
 */
export function readingOptions(html: string): ParseOptions {
  const isFromEditor = !html.replace(/<pre\b.*?<\/pre>/gs, '').includes('\n')
  return { preserveWhitespace: isFromEditor }
}
