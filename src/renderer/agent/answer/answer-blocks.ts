import { createMarkdownRenderer, escapeHtml } from '#shared/notes/markdown-renderer'
import { isSafeExternalLink } from '#shared/notes/note-html'

const renderer = createMarkdownRenderer({ linkify: true })
// Names without a scheme such as "https://" don't become links: a file such as "README.md" would look like a
// web site.
renderer.linkify.set({ fuzzyLink: false })
// No headings by underlining: the "-" of an arriving list would turn the line above it into a heading.
renderer.disable('lheading')

// A picture becomes a link, or only its name if the address isn't safe to open. Nothing is loaded until the
// user clicks the link: the address could contain the user's data, and loading it would send them to a
// stranger's server.
renderer.renderer.rules.image = (tokens, index) => {
  const image = tokens[index]!
  const address = image.attrGet('src') ?? ''
  const name = escapeHtml(image.content || address)
  return isSafeExternalLink(address) ? `<a href="${escapeHtml(address)}">${name}</a>` : name
}

/**
 * Converts Markdown to HTML, with one string for each paragraph, list or other top-level block. While an
 * answer grows, usually only the last strings change.
 */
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
