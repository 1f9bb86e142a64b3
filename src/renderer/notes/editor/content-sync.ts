import { createDocument, type Editor } from '@tiptap/core'
import { DOMSerializer, type Node, type Schema } from '@tiptap/pm/model'

interface KnownText {
  html: string
  doc: Node
}

/** Snapshots that are under way when a text is written may still bring one of these. */
const REMEMBERED_TEXTS = 10

/** Brings texts that were changed elsewhere into an open editor, and never undoes what was typed in it. */
export class ContentSync {
  /** The texts that came from here or stand here, newest last: none of them is news. */
  #known: KnownText[]
  /** The document as it is stored; any other holds changes that were made here. */
  #stored: Node

  constructor(
    private readonly editor: Editor,
    content: string,
  ) {
    this.#stored = editor.state.doc
    this.#known = [{ html: content, doc: this.#stored }]
  }

  /** Gives the text as it is now, whenever that is asked for. Making it at each key would hold up the typing. */
  htmlReader(): () => string {
    const { doc, schema } = this.editor.state
    let html: string | undefined
    return () => {
      if (html === undefined) {
        html = writeHtml(doc, schema)
        this.#remember({ html, doc })
      }
      return html
    }
  }

  /** To be asked again when an answer may have changed: after a composition, and when the editor is left. */
  takeIn(content: string): void {
    const known = this.#known.find(({ html }) => html === content)
    if (known) {
      // Snapshots come in order: an older text that follows is one that somebody has gone back to.
      this.#known = this.#known.slice(this.#known.indexOf(known))
      this.#stored = known.doc
      return
    }
    const { editor } = this
    const { doc } = editor.state
    if (editor.view.composing) return
    const next = createDocument(content, editor.schema)
    if (!findChange(doc, next)) {
      this.#stored = doc
      return
    }
    const own = findChange(this.#stored, doc)
    const change = findChange(this.#stored, next)
    // What is written here is newer than what came to the same place.
    if (!change || (own && change.start <= own.end && change.end >= own.start)) return
    const shift = own && change.start > own.end ? own.nextEnd - own.end : 0
    const { tr } = editor.state
    tr.replace(change.start + shift, change.end + shift, next.slice(change.start, change.nextEnd))
    // Joined with what was written here it is a new text, which has to be stored.
    tr.setMeta('addToHistory', false).setMeta('preventUpdate', !own)
    editor.view.dispatch(tr)
    this.#stored = own ? next : editor.state.doc
    if (!own) this.#known = []
    this.#remember({ html: content, doc: this.#stored })
  }

  #remember(text: KnownText): void {
    this.#known = [...this.#known, text].slice(-REMEMBERED_TEXTS)
  }
}

/** Blocks that stay as they are keep their markup: of a long note only what was changed is written anew. */
const writtenBlocks = new WeakMap<Node, string>()

function writeHtml(doc: Node, schema: Schema): string {
  const serializer = DOMSerializer.fromSchema(schema)
  // Its pictures load nothing.
  let inert: Document | undefined
  const write = (block: Node) => {
    inert ??= document.implementation.createHTMLDocument()
    const html = (serializer.serializeNode(block, { document: inert }) as Element).outerHTML
    writtenBlocks.set(block, html)
    return html
  }
  return doc.children.map(block => writtenBlocks.get(block) ?? write(block)).join('')
}

/** The one part in which two documents differ: it ends at `end` in the first, and at `nextEnd` in the second. */
function findChange(before: Node, after: Node): { start: number; end: number; nextEnd: number } | null {
  const start = before.content.findDiffStart(after.content)
  if (start === null) return null
  const { a: end, b: nextEnd } = before.content.findDiffEnd(after.content)!
  // Both searches may count the same characters, as between "aa" and "aaa".
  const overlap = Math.max(0, start - Math.min(end, nextEnd))
  return { start, end: end + overlap, nextEnd: nextEnd + overlap }
}
