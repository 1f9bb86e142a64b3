import { Extension } from '@tiptap/core'
import type { Fragment, Node, ResolvedPos } from '@tiptap/pm/model'
import { Plugin } from '@tiptap/pm/state'
import { htmlToText } from '#shared/text/html-to-text'
import { serializeNote } from '../../note-text/serialize-note'

/** Copies and drags text to other programs as it looks in the note, with the bullets and numbers of lists. */
export const plainTextCopy = Extension.create({
  name: 'plainTextCopy',

  addProseMirrorPlugins() {
    return [
      new Plugin({
        props: {
          clipboardTextSerializer({ content }, { state: { schema, selection } }) {
            const copied =
              onlyLine(content) ?? content.replaceChild(0, numbered(content.firstChild!, selection.$from))
            return htmlToText(serializeNote(copied, schema))
          },
        },
      }),
    ]
  },
})

/** The copied text without the list around it, when it comes from one line; otherwise `null`. */
function onlyLine(content: Fragment): Fragment | null {
  let inner = content
  while (inner.childCount === 1 && !inner.firstChild!.isTextblock) inner = inner.firstChild!.content
  return inner.childCount === 1 ? inner : null
}

/** A copy that begins in the middle of a numbered list keeps its numbers. */
function numbered(node: Node, begin: ResolvedPos, depth = 1): Node {
  if (depth >= begin.depth || !node.firstChild || node.type !== begin.node(depth).type) return node
  const content = node.content.replaceChild(0, numbered(node.firstChild, begin, depth + 1))
  const isNumbered = node.type.name === 'orderedList'
  const attributes = isNumbered ? { ...node.attrs, start: node.attrs.start + begin.index(depth) } : node.attrs
  return node.type.create(attributes, content, node.marks)
}
