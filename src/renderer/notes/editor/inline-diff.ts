import { type Editor, Extension } from '@tiptap/core'
import type { Node } from '@tiptap/pm/model'
import { type EditorState, Plugin, PluginKey } from '@tiptap/pm/state'
import { Decoration, DecorationSet } from '@tiptap/pm/view'
import { diffCharacters } from '#shared/text/diff-characters'
import '../../correction/CorrectionDiff.css'

/** A part of the text that AI has rewritten. The text is locked until the user has decided about it. */
export interface InlineDiff {
  from: number
  to: number
  oldText: string
  newText: string
}

const inlineDiffKey = new PluginKey<InlineDiff | null>('inlineDiff')

/** Shows how a part of the text was rewritten, in place of the old text. */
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
    // Also hides list items and tables that are replaced as a whole: their bullets and lines would remain.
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
