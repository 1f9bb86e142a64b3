import type { Node } from '@tiptap/pm/model'
import { gfmTableToMarkdown } from 'mdast-util-gfm-table'
import { gfmTaskListItemToMarkdown } from 'mdast-util-gfm-task-list-item'
import { type Handle, toMarkdown } from 'mdast-util-to-markdown'
import { linkBareAddresses } from './bare-addresses'
import { emphasisHandlers } from './markdown-emphasis'
import { EMPTY_LINE } from './markdown-signs'
import { markdownTree } from './markdown-tree'

interface WritingOptions {
  /** For programs that go by the standard. Otherwise it looks as people write it, and only `readMarkdown` gets it all. */
  isForOthers: boolean
  /** Gives the place to which a link to a picture or file of the note is to lead. */
  placeFile: (address: string) => string
}

export function writeMarkdown(note: Node, { isForOthers, placeFile }: WritingOptions): string {
  const tree = markdownTree(note, placeFile)
  // Empty lines at the end say nothing to others.
  const hasContent = (node: Node) => node.type.name !== 'paragraph' || node.childCount > 0
  if (isForOthers) {
    tree.children.length = note.children.findLastIndex(hasContent) + 1
    linkBareAddresses(tree)
  }
  const markdown = toMarkdown(tree, {
    bullet: '-',
    rule: '-',
    extensions: [gfmTableToMarkdown({ tablePipeAlign: false }), gfmTaskListItemToMarkdown()],
    handlers: { ...emphasisHandlers(isForOthers), break: lineBreak(isForOthers), text },
    unsafe: [
      { character: '~', after: isForOthers ? undefined : '~', inConstruct: 'phrasing' },
      // A link of this name would be read as a card.
      { before: '\\[附件', character: ':', inConstruct: 'phrasing' },
      { character: EMPTY_LINE, inConstruct: 'phrasing' },
      // The wide blank of Chinese texts: readers trim cells of any blank.
      { character: '\u3000', inConstruct: 'tableCell' },
    ],
  })
  return markdown.trim() && markdown.replace(/\n$/, '')
}

const text: Handle = (node, parent, state, info) => {
  // Where somebody has stopped to write there often is a blank. Nobody sees it, but its sign would be seen.
  const isLast =
    (parent?.type === 'paragraph' || parent?.type === 'heading') && parent.children.at(-1) === node
  const written = isLast ? node.value.replace(/(?<=\S) +$/, '') : node.value
  return (
    state
      .safe(written, info)
      // With a backslash a footnote is none.
      .replace(/\\\[(?=\^[^\s\\[\]]+\])/g, '[')
      // The package takes emojis for letters, between which a "_" would mean nothing.
      .replace(/(?<=[\udc00-\udfff])_|(?<!\\)_(?=[\ud800-\udbff])/g, '\\_')
  )
}

/** A line that would be empty gets the sign of one: it would end the paragraph. */
function lineBreak(isForOthers: boolean): Handle {
  return (_node, _parent, _state, { before, after }) => {
    const start = before === '\n' ? EMPTY_LINE : ''
    const end = after === '\n' ? EMPTY_LINE : ''
    return `${start}${isForOthers ? '\\' : ''}\n${end}`
  }
}
