import type { Nodes, PhrasingContent } from 'mdast'

/** Matches a web address up to the punctuation behind it, also Chinese punctuation without a blank. */
const WEB_ADDRESS =
  /\bhttps?:\/\/(?:\([^\s()<>]*\)|[^\s()<>"\u3000-\u303f\uff01-\uff60“”‘’…])+(?<![.,:;!?'*_~\]])/gi

/**
 * Turns each web address in a text into a link. Markdown escapes characters by a backslash, and in a bare
 * address other programs take that for a part of the address.
 */
export function linkBareAddresses(node: Nodes): void {
  if (!('children' in node) || node.type === 'link') return
  node.children.forEach(linkBareAddresses)
  const children = node.children as PhrasingContent[]
  node.children = children.flatMap(child => (child.type === 'text' ? withLinks(child.value) : child))
}

function withLinks(text: string): PhrasingContent[] {
  const parts: PhrasingContent[] = []
  let place = 0
  const addText = (end: number) => {
    if (end > place) parts.push({ type: 'text', value: text.slice(place, end) })
  }
  for (const { 0: url, index } of text.matchAll(WEB_ADDRESS)) {
    addText(index)
    parts.push({ type: 'link', url, children: [{ type: 'text', value: url }] })
    place = index + url.length
  }
  addText(text.length)
  return parts
}
