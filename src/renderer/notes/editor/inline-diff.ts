import { type Editor, Extension } from '@tiptap/core'
import type { Node } from '@tiptap/pm/model'
import { type EditorState, Plugin, PluginKey } from '@tiptap/pm/state'
import { Decoration, DecorationSet } from '@tiptap/pm/view'
import { diffCharacters } from '#shared/text/diff-characters'
import '../../correction/CorrectionDiff.css'

/** The part of a text that is being rewritten. The editor takes no other changes meanwhile. */
export interface InlineDiff {
  from: number
  to: number
  oldText: string
  newText: string
}

const inlineDiffKey = new PluginKey<InlineDiff | null>('inlineDiff')

/** Shows a rewritten part in the place of the old one. */
export const inlineDiff = Extension.create({
  name: 'inlineDiff',

  addProseMirrorPlugins() {
    return [
      new Plugin<InlineDiff | null>({
        key: inlineDiffKey,
        state: {
          init: () => null,
          apply: (transaction, shown) => {
            const next: InlineDiff | null | undefined = transaction.getMeta(inlineDiffKey)
            return next === undefined ? shown : next
          },
        },
        props: { decorations: drawDiff },
      }),
    ]
  },
})

export function showInlineDiff({ state, view }: Editor, diff: InlineDiff | null): void {
  view.dispatch(state.tr.setMeta(inlineDiffKey, diff))
}

function drawDiff(state: EditorState): DecorationSet | null {
  const diff = inlineDiffKey.getState(state)
  if (!diff) return null
  const { from, to } = diff
  const widget = Decoration.widget(from, () => diffElement(diff), {
    side: -1,
    key: `${from} ${diff.newText}`,
  })
  const hidden = from < to && to <= state.doc.content.size ? hideRange(state.doc, from, to) : []
  return DecorationSet.create(state.doc, [widget, ...hidden])
}

function hideRange(doc: Node, from: number, to: number): Decoration[] {
  const hidden = { class: 'inline-diff-hidden' }
  const decorations = [Decoration.inline(from, to, hidden)]
  doc.nodesBetween(from, to, (node, start) => {
    const end = start + node.nodeSize
    // The bullet of an item that is gone would stand alone, as would the lines of a table.
    const isGone = from <= start && (end <= to || !doc.textBetween(to, end))
    if (isGone && ['listItem', 'taskItem', 'table'].includes(node.type.name)) {
      decorations.push(Decoration.node(start, end, hidden))
    }
  })
  return decorations
}

const ELEMENTS = { equal: 'span', delete: 'del', insert: 'ins' } as const

function diffElement({ oldText, newText }: InlineDiff): HTMLElement {
  const element = document.createElement('div')
  element.className = 'correction-diff correction-diff--inline'
  for (const { type, text } of diffCharacters(oldText, newText)) {
    element.appendChild(document.createElement(ELEMENTS[type])).textContent = text
  }
  return element
}
