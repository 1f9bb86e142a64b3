import { Fragment, type Mark, type Node } from '@tiptap/pm/model'
import type { BlockContent, List, ListItem, Paragraph, PhrasingContent, Root } from 'mdast'
import { gfmTableToMarkdown } from 'mdast-util-gfm-table'
import { gfmTaskListItemToMarkdown } from 'mdast-util-gfm-task-list-item'
import { type Handle, toMarkdown } from 'mdast-util-to-markdown'
import type { AttachmentCard } from './attachment-card'
import { emphasisHandlers } from './markdown-emphasis'
import { EMPTY_LINE, writeCardLine } from './markdown-signs'
import { sanitizeNoteHtml } from './sanitize'
import { serializeNote } from './serialize-note'

interface WritingOptions {
  /** Where a link to this address of a picture or file is to lead. */
  placeFile: (address: string) => string
  /** For readers who go by the standard. Otherwise it looks as people write it: each line is a line. */
  isForOthers: boolean
}

/** The text of a note as Markdown. What Markdown has no signs for stands in it as HTML. */
export function writeMarkdown(note: Node, { placeFile, isForOthers }: WritingOptions): string {
  const blocks = (parent: Node): BlockContent[] => parent.children.map(block)

  function block(node: Node): BlockContent {
    switch (node.type.name) {
      case 'heading':
        return { type: 'heading', depth: node.attrs.level, children: phrasing(node.children) }
      case 'blockquote':
        return { type: 'blockquote', children: blocks(node) }
      case 'codeBlock':
        return { type: 'code', lang: node.attrs.language, value: node.textContent }
      case 'bulletList':
      case 'taskList':
        return list(node)
      case 'orderedList':
        return { ...list(node), ordered: true, start: node.attrs.start }
      case 'horizontalRule':
        return { type: 'thematicBreak' }
      case 'image':
        return { type: 'paragraph', children: [image(node)] }
      case 'attachmentCard':
        return { type: 'html', value: writeCardLine(node.attrs as AttachmentCard, placeFile) }
      case 'table':
        return table(node)
      default:
        return paragraph(node)
    }
  }

  function list(node: Node): List {
    const items = node.children.map((item): ListItem => {
      const isEmpty =
        item.type.name === 'listItem' && item.childCount === 1 && item.firstChild!.childCount === 0
      return {
        type: 'listItem',
        spread: false,
        checked: item.attrs.checked,
        children: isEmpty ? [] : blocks(item),
      }
    })
    return { type: 'list', spread: false, children: items }
  }

  const root: Root = { type: 'root', children: blocks(note) }
  const markdown = toMarkdown(root, {
    bullet: '-',
    rule: '-',
    extensions: [gfmTableToMarkdown(), gfmTaskListItemToMarkdown()],
    handlers: { ...emphasisHandlers(isForOthers), break: lineBreak(isForOthers) },
    unsafe: [
      { character: '~', after: isForOthers ? undefined : '~', inConstruct: 'phrasing' },
      // A link of this name would be read as a card.
      { before: '\\[附件', character: ':', inConstruct: 'phrasing' },
      { character: EMPTY_LINE, inConstruct: 'phrasing' },
    ],
  })
  return isForOthers || !markdown.trim() ? markdown.trimEnd() : markdown.replace(/\n$/, '')
}

/** A line's end, where there is text on both sides of it. */
function lineBreak(isForOthers: boolean): Handle {
  return (_node, _parent, state, { before, after }) => {
    const isLineEnd = before !== '\n' && after !== '\n' && !/heading|tableCell/.test(state.stack.join())
    if (!isLineEnd) return '<br>'
    return isForOthers ? '\\\n' : '\n'
  }
}

function paragraph(node: Node): Paragraph {
  const children = phrasing(node.children)
  return {
    type: 'paragraph',
    children: children.length > 0 ? children : [{ type: 'html', value: EMPTY_LINE }],
  }
}

function image({ attrs: { src, alt, title } }: Node): PhrasingContent {
  return { type: 'image', url: src ?? '', alt, title }
}

/** As a Markdown table where it is a plain grid under one row of headers. */
function table(node: Node): BlockContent {
  const isPlain = node.children.every((row, index) =>
    row.children.every(
      cell =>
        cell.type.name === (index === 0 ? 'tableHeader' : 'tableCell') &&
        cell.attrs.colspan === 1 &&
        cell.attrs.rowspan === 1 &&
        cell.childCount === 1 &&
        ['paragraph', 'image'].includes(cell.firstChild!.type.name),
    ),
  )
  if (!isPlain) return { type: 'html', value: asHtml(node) }
  return {
    type: 'table',
    children: node.children.map(row => ({
      type: 'tableRow',
      children: row.children.map(({ firstChild }) => ({
        type: 'tableCell',
        children: firstChild!.type.name === 'image' ? [image(firstChild!)] : phrasing(firstChild!.children),
      })),
    })),
  }
}

function asHtml(node: Node): string {
  const html = sanitizeNoteHtml(serializeNote(Fragment.from(node), node.type.schema))
  // An empty line would end it.
  return html.replaceAll('\n', '&#10;').replaceAll('<tr>', '\n<tr>')
}

/** Outermost first, where several end at one place. */
const MARKS = ['link', 'underline', 'bold', 'italic', 'strike']

/** Texts with marks as a tree, in which the mark that reaches farthest holds the others. */
function phrasing(texts: readonly Node[], open: readonly Mark[] = []): PhrasingContent[] {
  const tree: PhrasingContent[] = []
  for (let start = 0; start < texts.length; ) {
    let end = start
    let outermost: Mark | undefined
    for (const name of MARKS) {
      const mark = texts[start]!.marks.find(({ type }) => type.name === name)
      if (!mark || mark.isInSet(open)) continue
      const reach = texts.findIndex((text, index) => index > start && !mark.isInSet(text.marks))
      const markEnd = reach === -1 ? texts.length : reach
      if (markEnd > end) [end, outermost] = [markEnd, mark]
    }
    if (outermost) tree.push(...marked(outermost, phrasing(texts.slice(start, end), [...open, outermost])))
    else tree.push(leaf(texts[end++]!))
    start = end
  }
  return tree
}

function leaf(node: Node): PhrasingContent {
  if (node.type.name === 'hardBreak') return { type: 'break' }
  const isCode = node.marks.some(({ type }) => type.name === 'code')
  return { type: isCode ? 'inlineCode' : 'text', value: node.text! }
}

function marked(mark: Mark, children: PhrasingContent[]): PhrasingContent[] {
  switch (mark.type.name) {
    case 'link':
      return [
        { type: 'link', url: mark.attrs.href ?? '', title: mark.attrs.title, children } as PhrasingContent,
      ]
    case 'underline':
      return [{ type: 'html', value: '<u>' }, ...children, { type: 'html', value: '</u>' }]
    case 'bold':
      return [{ type: 'strong', children }]
    case 'italic':
      return [{ type: 'emphasis', children }]
    default:
      return [{ type: 'delete', children }]
  }
}
