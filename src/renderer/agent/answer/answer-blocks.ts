import { createMarkdownRenderer, escapeHtml } from '#shared/notes/markdown-renderer'
import { isSafeExternalLink } from '#shared/notes/note-html'

const renderer = createMarkdownRenderer({ linkify: true })
// A file such as "README.md" is no address.
renderer.linkify.set({ fuzzyLink: false })
// While a text arrives, the first sign of a list would make a heading of the line above it.
renderer.disable('lheading')

// A picture's address may carry off what the agent has read: nothing is asked for before the user follows it.
renderer.renderer.rules.image = (tokens, index) => {
  const image = tokens[index]!
  const address = image.attrGet('src') ?? ''
  const name = escapeHtml(image.content || address)
  return isSafeExternalLink(address) ? `<a href="${escapeHtml(address)}">${name}</a>` : name
}

/** The HTML of each paragraph, list or other part: of an answer that grows, only the last ones change. */
export function renderAnswerBlocks(markdown: string): string[] {
  const references = {}
  const tokens = renderer.parse(markdown, references)
  const blocks: string[] = []
  let start = 0
  for (const [index, { level, nesting }] of tokens.entries()) {
    if (level > 0 || nesting > 0) continue
    blocks.push(renderer.renderer.render(tokens.slice(start, index + 1), renderer.options, references))
    start = index + 1
  }
  return blocks
}
