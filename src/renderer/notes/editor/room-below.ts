import { Extension } from '@tiptap/core'
import type { Node } from '@tiptap/pm/model'
import { NodeSelection, Plugin, TextSelection } from '@tiptap/pm/state'
import type { EditorView } from '@tiptap/pm/view'

/** A note that ends with one of these blocks gets a line below it. */
const CLOSED_BLOCKS = ['image', 'attachmentCard', 'table', 'codeBlock']

/**
 * Makes sure that a note doesn't end with a picture, table or the like, so that the user can write below it.
 * Opening a note changes nothing: the line is added with the next change, or by a click below the text.
 */
export const roomBelow = Extension.create({
  name: 'roomBelow',

  addProseMirrorPlugins() {
    return [
      new Plugin({
        appendTransaction(transactions, _, { doc, schema, selection, tr }) {
          const isEdited = transactions.some(
            transaction => transaction.docChanged && transaction.getMeta('addToHistory') !== false,
          )
          if (!isEdited) return null
          if (endsClosed(doc)) tr.insert(doc.content.size, schema.nodes.paragraph!.create())
          // Puts the cursor behind a pasted or dropped picture, which the next key would replace.
          const isPutIn = transactions.some(transaction => transaction.getMeta('uiEvent'))
          if (isPutIn && selection instanceof NodeSelection) {
            tr.setSelection(TextSelection.near(tr.doc.resolve(selection.to)))
          }
          return tr.docChanged || tr.selectionSet ? tr : null
        },
        props: {
          handleDOMEvents: {
            mousedown: (view, event) =>
              event.button === 0 && isBelowText(view, event) && writeBelow(view, event),
          },
        },
      }),
    ]
  },
})

const endsClosed = (doc: Node) => CLOSED_BLOCKS.includes(doc.lastChild?.type.name ?? '')

function isBelowText({ dom }: EditorView, { target, clientY }: MouseEvent): boolean {
  const last = dom.lastElementChild
  return target === dom && last !== null && clientY > last.getBoundingClientRect().bottom
}

function writeBelow(view: EditorView, event: MouseEvent): boolean {
  const { doc, schema, tr } = view.state
  if (!view.editable || doc.lastChild?.type === schema.nodes.paragraph) return false
  event.preventDefault()
  tr.insert(doc.content.size, schema.nodes.paragraph!.create())
  view.dispatch(tr.setSelection(TextSelection.atEnd(tr.doc)).scrollIntoView())
  view.focus()
  return true
}
