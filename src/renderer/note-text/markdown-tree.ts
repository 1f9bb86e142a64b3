import { Fragment, type Mark, type Node } from '@tiptap/pm/model'
import type { BlockContent, ListItem, PhrasingContent, Root } from 'mdast'
import type { AttachmentCard } from './attachment-card'
import { EMPTY_LINE, writeCardLine } from './markdown-signs'
import { sanitizeNoteHtml } from './sanitize'
import { serializeNote } from './serialize-note'

/** Returns the address to write in a link to a picture or file of the note. */
type PlaceFile = (address: string) => string

/** Converts a note to a Markdown syntax tree. Parts that Markdown has no syntax for become HTML. */
export function markdownTree(note: Node, placeFile: PlaceFile): Root {
  return { type: 'root', children: blocks(note) }

  function blocks(parent: Node): BlockContent[] {
    return parent.children.map(block)
  }

  function block(node: Node): BlockContent {
    const { attrs } = node
    switch (node.type.name) {
      case 'heading':
        return { type: 'heading', depth: attrs.level, children: singleLine(node) }
      case 'blockquote':
        return { type: 'blockquote', children: blocks(node) }
      case 'codeBlock':
        return { type: 'code', lang: attrs.language, value: node.textContent }
      case 'bulletList':
      case 'taskList':
        return { type: 'list', spread: false, children: items(node) }
      case 'orderedList':
        return { type: 'list', spread: false, ordered: true, start: attrs.start, children: items(node) }
      case 'horizontalRule':
        return { type: 'thematicBreak' }
      case 'image':
        return { type: 'paragraph', children: [image(node)] }
      case 'attachmentCard':
        return { type: 'html', value: writeCardLine(attrs as AttachmentCard, placeFile) }
      case 'table':
        return isPlainTable(node) ? table(node) : { type: 'html', value: html(node) }
      default:
        return {
          type: 'paragraph',
          children: node.childCount > 0 ? phrasing(node.children) : [{ type: 'html', value: EMPTY_LINE }],
        }
    }
  }

  function items(list: Node): ListItem[] {
    return list.children.map(item => {
      const children = blocks(item)
      // Empty lines separate the blocks of a list item, unless it is a text with nothing but lists below.
      const spread = !children.every(({ type }, index) => type === (index === 0 ? 'paragraph' : 'list'))
      return { type: 'listItem', spread, checked: item.attrs.checked, children }
    })
  }

  function image({ attrs: { src, alt, title } }: Node): PhrasingContent {
    return { type: 'image', url: placeFile(src), alt, title }
  }

  function table(node: Node): BlockContent {
    const cell = ({ firstChild }: Node) =>
      firstChild!.type.name === 'image' ? [image(firstChild!)] : singleLine(firstChild!)
    return {
      type: 'table',
      children: node.children.map(row => ({
        type: 'tableRow',
        children: row.children.map(node => ({ type: 'tableCell', children: cell(node) })),
      })),
    }
  }

  function html(node: Node): string {
    return (
      sanitizeNoteHtml(serializeNote(Fragment.from(node), node.type.schema))
        .replace(/(?<=<img [^>]*src=")[^"]*/g, placeFile)
        // Writes line breaks as `&#10;`, since an empty line would end the HTML.
        .replaceAll('\n', '&#10;')
        .replaceAll('<tr>', '\n<tr>')
    )
  }
}

/**
 * Whether Markdown can express the table: each cell is one text or picture, only the first row has headers,
 * and no cells are merged.
 */
function isPlainTable(table: Node): boolean {
  return table.children.every((row, index) =>
    row.children.every(
      ({ type, attrs: { colspan, rowspan }, childCount, firstChild }) =>
        type.name === (index === 0 ? 'tableHeader' : 'tableCell') &&
        colspan === 1 &&
        rowspan === 1 &&
        childCount === 1 &&
        ['paragraph', 'image'].includes(firstChild!.type.name) &&
        // Code in a cell can't contain "\|": readers turn that into "|".
        !firstChild!.textContent.includes('\\|'),
    ),
  )
}

/** The text of a heading or table cell. It has to fit on one line, so line breaks become `<br>`. */
function singleLine(node: Node): PhrasingContent[] {
  return phrasing(node.children, { type: 'html', value: '<br>' })
}

/** Marks (bold, italic etc.) that end at the same place are nested in this order, the first one outermost. */
const MARKS = ['link', 'underline', 'bold', 'italic', 'strike']

/** Turns a flat row of texts with marks into a tree: the mark that covers the most texts holds the others. */
function phrasing(
  texts: readonly Node[],
  lineBreak: PhrasingContent = { type: 'break' },
  open: readonly Mark[] = [],
): PhrasingContent[] {
  const tree: PhrasingContent[] = []
  for (let start = 0; start < texts.length; ) {
    const text = texts[start]!
    const marks = text.marks
      .filter(mark => MARKS.includes(mark.type.name) && !mark.isInSet(open))
      .map(mark => ({ mark, end: endOf(mark, texts, start) }))
      .sort((a, b) => b.end - a.end || MARKS.indexOf(a.mark.type.name) - MARKS.indexOf(b.mark.type.name))
    if (marks.length === 0) {
      tree.push(text.isText ? leaf(text) : lineBreak)
      start++
    } else {
      const [{ mark, end }] = marks as [{ mark: Mark; end: number }]
      tree.push(...marked(mark, phrasing(texts.slice(start, end), lineBreak, [...open, mark])))
      start = end
    }
  }
  return tree
}

function endOf(mark: Mark, texts: readonly Node[], start: number): number {
  let end = start + 1
  while (end < texts.length && mark.isInSet(texts[end]!.marks)) end++
  return end
}

function leaf({ marks, text }: Node): PhrasingContent {
  return { type: marks.some(({ type }) => type.name === 'code') ? 'inlineCode' : 'text', value: text! }
}

function marked({ type, attrs }: Mark, children: PhrasingContent[]): PhrasingContent[] {
  switch (type.name) {
    case 'link':
      return [{ type: 'link', url: attrs.href, title: attrs.title, children } as PhrasingContent]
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
