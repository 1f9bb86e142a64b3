import { CodeBlock } from '@tiptap/extension-code-block'
import type { Node } from '@tiptap/pm/model'
import { Plugin, type Transaction } from '@tiptap/pm/state'
import { Decoration, DecorationSet } from '@tiptap/pm/view'
import { common, createLowlight } from 'lowlight'

const highlighter = createLowlight(common)

/** Longer code is not highlighted: that would take longer than the time between two keys. */
const LONGEST_HIGHLIGHTED_CODE = 20_000

export const highlightedCodeBlock = CodeBlock.extend({
  addProseMirrorPlugins() {
    return [...(this.parent?.() ?? []), codeHighlighting()]
  },
}).configure({ enableTabIndentation: true, tabSize: 2 })

function codeHighlighting(): Plugin<DecorationSet> {
  const plugin: Plugin<DecorationSet> = new Plugin({
    state: {
      init: (_, { doc }) => DecorationSet.create(doc, coloursBetween(doc, 0, doc.content.size)),
      apply: (transaction, colours) =>
        transaction.docChanged ? recolourChanges(transaction, colours) : colours,
    },
    props: { decorations: state => plugin.getState(state) },
  })
  return plugin
}

/** Highlights only those code blocks again that were changed. */
function recolourChanges(transaction: Transaction, colours: DecorationSet): DecorationSet {
  const { doc, mapping } = transaction
  let current = colours.map(mapping, doc)
  for (const { from, to } of changedRanges(transaction)) {
    doc.nodesBetween(from, to, (node, position) => {
      if (node.type.name !== CodeBlock.name) return !node.isTextblock
      const end = position + node.nodeSize
      current = current
        .remove(current.find(position + 1, end - 1))
        .add(doc, coloursBetween(doc, position, end))
      return false
    })
  }
  return current
}

/** The changed ranges, as positions in the new document. */
function changedRanges({ doc, mapping }: Transaction): { from: number; to: number }[] {
  return mapping.maps.flatMap((map, index) => {
    const ranges: { from: number; to: number }[] = []
    const later = mapping.slice(index + 1)
    map.forEach((_from, _to, from, to) => {
      ranges.push({ from: later.map(from, -1), to: Math.min(later.map(to, 1), doc.content.size) })
    })
    return ranges
  })
}

function coloursBetween(doc: Node, from: number, to: number): Decoration[] {
  const colours: Decoration[] = []
  doc.nodesBetween(from, to, (node, position) => {
    if (node.type.name === CodeBlock.name) colours.push(...coloursOf(node, position + 1))
    return !node.isTextblock
  })
  return colours
}

function coloursOf({ attrs, textContent }: Node, start: number): Decoration[] {
  const language = attrs.language as string | null
  if (!language || !highlighter.registered(language) || textContent.length > LONGEST_HIGHLIGHTED_CODE) {
    return []
  }
  const colours: Decoration[] = []
  let position = start
  const read = (part: HighlightedPart) => {
    if (part.type === 'text') position += part.value.length
    if (part.type !== 'element') return
    const from = position
    for (const child of part.children) read(child)
    colours.push(
      Decoration.inline(from, position, { class: (part.properties.className as string[]).join(' ') }),
    )
  }
  for (const part of highlighter.highlight(language, textContent).children) read(part)
  return colours
}

type HighlightedPart = ReturnType<typeof highlighter.highlight>['children'][number]
