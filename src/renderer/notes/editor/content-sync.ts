import type { Editor } from '@tiptap/core'
import { closeHistory } from '@tiptap/pm/history'
import { DOMSerializer, Fragment, type Node } from '@tiptap/pm/model'
import { NodeSelection, Selection } from '@tiptap/pm/state'
import { readNote } from '../../note-text/note-document'

interface KnownText {
  html: string
  /** Read when it is needed: of most texts nobody asks more than whether they came from here. */
  doc?: Node
}

/** Snapshots that are under way when a text is written may still bring one of these. */
const REMEMBERED_TEXTS = 10

/**
 * Knows which texts of a note came from here, whether they were typed in its editor or as Markdown. Brings those that were
 * changed elsewhere into the editor, and never undoes what was typed.
 */
export class ContentSync {
  /** The texts that came from here or stand here, newest last: none of them is news. */
  #known: KnownText[]
  /** The text as it is stored; any other holds changes that were made here. */
  #stored: KnownText

  /** The editor may begin with a draft that is not stored yet. */
  constructor(
    private readonly editor: Editor,
    stored: string,
  ) {
    this.#stored = { html: stored }
    this.#known = [this.#stored]
  }

  isNews(content: string): boolean {
    return !this.#known.some(({ html }) => html === content)
  }

  /** For what was written as Markdown: it will come back when it is stored. */
  remember(html: string): void {
    this.#remember({ html })
  }

  /**
   * For an editor that was put aside with all its words stored: its note may have been changed meanwhile, also back to
   * an older text.
   */
  settle(): void {
    const { html } = this.#known.at(-1)!
    this.#stored = { html, doc: this.editor.state.doc }
    this.#known = [this.#stored]
  }

  /**
   * Brings in what was written as Markdown. What the editor has got since `before`, the text that was written on, stays: a
   * file that had to be copied into the note comes late.
   */
  write(html: string, before: Node): void {
    const { state, schema } = this.editor
    const written = readNote(html, schema)
    if (this.#follow(before, written)) return
    const change = findChange(state.doc, written)
    if (change && findChange(before, written)) this.#bringIn(change, written, { isStored: false })
  }

  /** Gives the text as it is now, whenever that is asked for. Making it at each key would hold up the typing. */
  htmlReader(): () => string {
    const { doc } = this.editor.state
    let html: string | undefined
    return () => {
      if (html === undefined) {
        html = doc.children.map(writeBlock).join('')
        this.#remember({ html, doc })
      }
      return html
    }
  }

  /**
   * Tells whether the text has changed by it. To be asked again when an answer may have changed: after a composition, and
   * when the editor is left.
   */
  takeIn(content: string): boolean {
    const known = this.#known.find(({ html }) => html === content)
    if (known) {
      // Snapshots come in order: an older text that follows is one that somebody has gone back to.
      this.#known = this.#known.slice(this.#known.indexOf(known))
      this.#stored = known
      return false
    }
    const { editor } = this
    const { doc } = editor.state
    if (editor.view.composing) return false
    this.#stored.doc ??= readNote(this.#stored.html, editor.schema)
    const next = readHtml(content, this.#stored.doc)
    if (!findChange(doc, next)) {
      this.#stored = { html: content, doc }
      return false
    }
    const isStored = !findChange(this.#stored.doc, doc)
    // What is written here is newer than what came to the same place.
    if (!this.#follow(this.#stored.doc, next)) return false
    this.#stored = { html: content, doc: isStored ? editor.state.doc : next }
    if (isStored) this.#known = []
    this.#remember(this.#stored)
    return true
  }

  /** Changes the text as `next` came out of `before`. False where that has been changed here, too, and in the same place. */
  #follow(before: Node, next: Node): boolean {
    const own = findChange(before, this.editor.state.doc)
    const change = findChange(before, next)
    if (!change || (own && change.start <= own.end && change.end >= own.start)) return false
    const shift = own && change.start > own.end ? own.nextEnd - own.end : 0
    // Joined with what was changed here it is a new text, which has to be stored.
    this.#bringIn(change, next, { shift, isStored: !own })
    return true
  }

  /** It is one step, which can be undone: the agent may have made less of a note than its user wants. */
  #bringIn({ start, end, nextEnd }: Change, next: Node, { shift = 0, isStored = true } = {}): void {
    const { state, view } = this.editor
    const tr = closeHistory(state.tr).replace(start + shift, end + shift, next.slice(start, nextEnd))
    view.dispatch(tr.setMeta('preventUpdate', isStored))
    const { selection } = view.state
    if (!(selection instanceof NodeSelection) || state.selection instanceof NodeSelection) return
    // The cursor's line has gone, and the next key would write over a picture or a file.
    const line = Selection.findFrom(selection.$to, 1, true) ?? Selection.findFrom(selection.$from, -1, true)
    if (line) view.dispatch(view.state.tr.setSelection(line))
  }

  #remember(text: KnownText): void {
    this.#known = [...this.#known, text].slice(-REMEMBERED_TEXTS)
  }
}

/** Blocks that stay as they are keep their markup: of a long note only what was changed is written anew. */
const writtenBlocks = new WeakMap<Node, string>()

/** Its pictures load nothing. */
const inertPage = document.implementation.createHTMLDocument()

function writeBlock(block: Node): string {
  const written = writtenBlocks.get(block)
  if (written !== undefined) return written
  const serializer = DOMSerializer.fromSchema(block.type.schema)
  const { outerHTML } = serializer.serializeNode(block, { document: inertPage }) as Element
  writtenBlocks.set(block, outerHTML)
  return outerHTML
}

/**
 * The blocks that are written as in the text before are the same. Read anew they would lack the blanks at their ends, and
 * look changed.
 */
function readHtml(html: string, before: Node): Node {
  const doc = readNote(html, before.type.schema)
  const { children } = new DOMParser().parseFromString(html, 'text/html').body
  if (children.length !== doc.childCount) return doc
  const known = new Map(before.children.map(block => [writeBlock(block), block]))
  const blocks = doc.children.map((block, index) => known.get(children[index]!.outerHTML) ?? block)
  return doc.copy(Fragment.from(blocks))
}

/** The one part in which two documents differ: it ends at `end` in the first, and at `nextEnd` in the second. */
interface Change {
  start: number
  end: number
  nextEnd: number
}

function findChange(before: Node, after: Node): Change | null {
  const start = before.content.findDiffStart(after.content)
  if (start === null) return null
  const { a: end, b: nextEnd } = before.content.findDiffEnd(after.content)!
  // Both searches may count the same characters, as between "aa" and "aaa".
  const overlap = Math.max(0, start - Math.min(end, nextEnd))
  return { start, end: end + overlap, nextEnd: nextEnd + overlap }
}
