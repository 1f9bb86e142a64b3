import { createNodeFromContent, type Editor } from '@tiptap/core'
import { closeHistory } from '@tiptap/pm/history'
import { Fragment, type Node, Slice } from '@tiptap/pm/model'
import { TextSelection } from '@tiptap/pm/state'
import { showInlineDiff } from './inline-diff'

/** What somebody who rewrites a selection may do with it. All of it works on what was selected at the beginning. */
export interface SelectionAction {
  selectedText: string
  replaceSelection(text: string): void
  replaceSelectionWithHtml(html: string): void
  showDiff(oldText: string, newText: string): void
  hideDiff(): void
}

export function selectionAction(editor: Editor): SelectionAction {
  const { schema, doc, selection } = editor.state
  const { from, to } = selection
  const replaceWith = (content: Slice) => replaceRange(editor, { from, to }, content)
  return {
    selectedText: doc.textBetween(from, to, '\n', ({ type }) =>
      type === schema.nodes.hardBreak ? '\n' : '',
    ),
    replaceSelection: text => replaceWith(new Slice(textWithBreaks(text, editor), 0, 0)),
    replaceSelectionWithHtml(html) {
      const content = createNodeFromContent(html, schema, { parseOptions: { preserveWhitespace: false } })
      replaceWith(Slice.maxOpen(Fragment.from(content)))
    },
    showDiff: (oldText, newText) => showInlineDiff(editor, { from, to, oldText, newText }),
    hideDiff: () => showInlineDiff(editor, null),
  }
}

function textWithBreaks(text: string, { schema }: Editor): Fragment {
  const nodes = text
    .split(/\r?\n/)
    .flatMap((line, index) => [
      ...(index > 0 ? [schema.nodes.hardBreak!.create()] : []),
      ...(line ? [schema.text(line)] : []),
    ])
  return Fragment.from(nodes)
}

/** Pictures and files that were selected along with the text stand below the new one: nobody rewrote them. */
function replaceRange(editor: Editor, { from, to }: { from: number; to: number }, content: Slice): void {
  editor.setEditable(true, false)
  const { doc, tr } = editor.state
  const kept = attachmentsBetween(doc, from, to)
  tr.replaceRange(from, to, content)
  const end = tr.mapping.map(to)
  if (kept.length > 0) {
    const $end = tr.doc.resolve(end)
    tr.insert($end.depth > 0 ? $end.after(1) : end, kept)
  }
  tr.setSelection(TextSelection.near(tr.doc.resolve(end), -1))
  editor.view.dispatch(closeHistory(tr).scrollIntoView())
}

function attachmentsBetween(doc: Node, from: number, to: number): Node[] {
  const found: Node[] = []
  doc.nodesBetween(from, to, node => {
    if (['image', 'attachmentCard'].includes(node.type.name)) found.push(node)
  })
  return found
}
