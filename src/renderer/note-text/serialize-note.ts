import { DOMSerializer, type Fragment, type Schema } from '@tiptap/pm/model'

/** Converts the content of a note to HTML, in a separate document: there the browser loads no pictures. */
export function serializeNote(content: Fragment, schema: Schema): string {
  const inert = document.implementation.createHTMLDocument()
  inert.body.append(DOMSerializer.fromSchema(schema).serializeFragment(content, { document: inert }))
  return inert.body.innerHTML
}
