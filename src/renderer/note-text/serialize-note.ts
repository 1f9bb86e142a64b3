import { DOMSerializer, type Fragment, type Schema } from '@tiptap/pm/model'

/** What stands in a note as HTML. No picture is loaded for it. */
export function serializeNote(content: Fragment, schema: Schema): string {
  const inert = document.implementation.createHTMLDocument()
  inert.body.append(DOMSerializer.fromSchema(schema).serializeFragment(content, { document: inert }))
  return inert.body.innerHTML
}
