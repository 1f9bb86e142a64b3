import type { Editor } from '@tiptap/core'
import { closeHistory } from '@tiptap/pm/history'
import { DOMSerializer, Fragment, type Node } from '@tiptap/pm/model'
import { NodeSelection, Selection } from '@tiptap/pm/state'
import { readNote } from '../../note-text/note-document'

interface KnownText {
  html: string
  /** The parsed text. It is parsed only when needed: most texts are only compared as HTML. */
  doc?: Node
}

/** How many texts of this editor are remembered: a snapshot sent before a change may bring an older one. */
const REMEMBERED_TEXTS = 10

/**
 * Keeps the text in an editor and the stored note the same. Recognises texts that were written here, in the
 * editor or as Markdown. Applies changes that were made elsewhere, but never undoes unsaved changes.
 */
export class ContentSync {
  /** Texts that were written or shown here, the newest last. None of them is a change from elsewhere. */
  #known: KnownText[]
  /** The text as it is stored. If the editor has a different one, that has unsaved changes. */
  #stored: KnownText

  /** `stored` is the note HTML as it is stored; the editor may start with an unsaved draft instead. */
  constructor(
    private readonly editor: Editor,
    stored: string,
  ) {
    this.#stored = { html: stored }
    this.#known = [this.#stored]
  }

  isFromElsewhere(content: string): boolean {
    return !this.#known.some(({ html }) => html === content)
  }

  /** Remembers a text that was written as Markdown, since it comes back here once it is stored. */
  remember(html: string): void {
    this.#remember({ html })
  }

  /**
   * For an editor of a closed note without unsaved changes, before it is shown again: the note may have been
   * changed elsewhere meanwhile, even back to an older text. So only the current text stays known.
   */
  forgetOlderTexts(): void {
    const { html } = this.#known.at(-1)!
    this.#stored = { html, doc: this.editor.state.doc }
    this.#known = [this.#stored]
  }

  /**
   * Applies a text that was written as Markdown. `before` is the document from which that Markdown was made:
   * later changes in the editor, such as the address of a file that had to be copied into the note first, are
   * kept unless the Markdown changes the same place.
   */
  write(html: string, before: Node): void {
    const { state, schema } = this.editor
    const written = readNote(html, schema)
    if (this.#follow(before, written)) return
    const change = findChange(state.doc, written)
    if (change && findChange(before, written)) this.#bringIn(change, written, { isStored: false })
  }

  /** Returns a function that converts the current text to HTML later: at each key, it would delay typing. */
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
   * Applies a change from elsewhere, and returns whether the text has changed. A change that is refused now
   * may be possible later: call this again after an input method has composed a word, and when the editor
   * loses the focus.
   */
  applyStored(content: string): boolean {
    const known = this.#known.find(({ html }) => html === content)
    if (known) {
      // Snapshots arrive in order. So an older text that arrives after this one was restored elsewhere, and
      // must count as a change: forget the older texts.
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
    // The user's own change in the same place is newer, and is kept.
    if (!this.#follow(this.#stored.doc, next)) return false
    this.#stored = { html: content, doc: isStored ? editor.state.doc : next }
    if (isStored) this.#known = []
    this.#remember(this.#stored)
    return true
  }

  /** Applies the change from `before` to `next`. False without one, or if the user changed the same place. */
  #follow(before: Node, next: Node): boolean {
    const own = findChange(before, this.editor.state.doc)
    const change = findChange(before, next)
    if (!change || (own && change.start <= own.end && change.end >= own.start)) return false
    const shift = own && change.start > own.end ? own.nextEnd - own.end : 0
    // Together with the user's changes this is a new text, which has to be saved.
    this.#bringIn(change, next, { shift, isStored: !own })
    return true
  }

  /** Applies a change as one undo step: the agent may have shortened a note more than its user wants. */
  #bringIn({ start, end, nextEnd }: Change, next: Node, { shift = 0, isStored = true } = {}): void {
    const { state, view } = this.editor
    const tr = closeHistory(state.tr).replace(start + shift, end + shift, next.slice(start, nextEnd))
    view.dispatch(tr.setMeta('preventUpdate', isStored))
    const { selection } = view.state
    if (!(selection instanceof NodeSelection) || state.selection instanceof NodeSelection) return
    // The change has selected a picture, a file or a divider, which the next key would replace: moves the
    // cursor to text.
    const line = Selection.findFrom(selection.$to, 1, true) ?? Selection.findFrom(selection.$from, -1, true)
    if (line) view.dispatch(view.state.tr.setSelection(line))
  }

  #remember(text: KnownText): void {
    this.#known = [...this.#known, text].slice(-REMEMBERED_TEXTS)
  }
}

/** HTML of blocks that were converted before: in a long note, only changed blocks are converted again. */
const writtenBlocks = new WeakMap<Node, string>()

/** A separate document, in which the browser loads no pictures. */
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
 * Parses note HTML, but takes blocks with the same HTML from `before`. Parsed anew, they would lose the
 * blanks at their ends and look changed.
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
  // Corrects the ends, since the searches from both sides may count the same characters ("aa" and "aaa").
  const overlap = Math.max(0, start - Math.min(end, nextEnd))
  return { start, end: end + overlap, nextEnd: nextEnd + overlap }
}
