import MarkdownIt from 'markdown-it'
import readChineseEmphasis from 'markdown-it-cjk-friendly'
import { readTaskLists } from '#shared/notes/markdown-renderer'
import { codeLanguageClass } from '#shared/notes/note-html'
import type { NoteAttachment } from '#shared/notes/records'
import { cardAttributes } from './attachment-card'
import { EMPTY_LINE, readCardLine } from './markdown-signs'

const EMPTY_LINE_SIGNS = new RegExp(`(?<=^(\\[[ xX]\\] )?)${EMPTY_LINE}|${EMPTY_LINE}$`, 'gm')

const reader = new MarkdownIt({ html: true, breaks: true })
reader.use(readChineseEmphasis).use(readTaskLists)

// Addresses stay as they were written. Which of them a note may hold, its sanitiser says.
reader.validateLink = () => true
reader.normalizeLink = address => address
reader.normalizeLinkText = address => address

reader.core.ruler.before('inline', 'note_paragraphs', state => {
  state.tokens = state.tokens.flatMap((token, index, tokens) => {
    // Tight lists hide their paragraphs, but in a note each item begins with one.
    token.hidden = false
    if (token.type === 'inline') token.content = withoutSigns(token.content)
    if (tokens[index - 1]?.type !== 'list_item_open' || token.type === 'paragraph_open') return token
    return [new state.Token('paragraph_open', 'p', 1), new state.Token('paragraph_close', 'p', -1), token]
  })
})

function withoutSigns(text: string): string {
  return (
    text
      // Whoever writes on an empty line doesn't see what it holds.
      .replace(EMPTY_LINE_SIGNS, '')
      // A task may have no text yet.
      .replace(/^\[[ xX]\]$/, '$& ')
  )
}

reader.block.ruler.before(
  'table',
  'attachment_card',
  (state, line, _endLine, isProbe) => {
    if (state.sCount[line]! - state.blkIndent >= 4) return false
    const file = readCardLine(state.src.slice(state.bMarks[line]! + state.tShift[line]!, state.eMarks[line]))
    if (!file) return false
    if (isProbe) return true
    const record = state.env.attachments.find(({ id }: NoteAttachment) => id === file.attachmentId)
    const { fileName, mimeType = 'application/octet-stream', sizeBytes = null } = record ?? file
    const attributes = Object.entries(cardAttributes({ ...file, fileName, mimeType, sizeBytes }))
    const card = state.push('html_block', '', 0)
    card.content = `<div ${attributes.map(([name, value]) => `${name}="${escapeHtml(value)}"`).join(' ')}></div>`
    state.line = line + 1
    return true
  },
  { alt: ['paragraph', 'reference', 'blockquote', 'list'] },
)

const { escapeHtml } = reader.utils

reader.renderer.rules.fence = (tokens, index) => {
  const { info, content } = tokens[index]!
  const language = codeLanguageClass(`language-${info.trim().split(/\s+/)[0]}`)
  const attribute = language ? ` class="${language}"` : ''
  return `<pre><code${attribute}>${escapeHtml(content.replace(/\n$/, ''))}</code></pre>`
}

reader.renderer.rules.image = (tokens, index, options, _env, renderer) => {
  const image = tokens[index]!
  const alt = reader.utils.unescapeAll(image.content)
  image.attrs = image.attrs!.flatMap(([name, value]) =>
    name !== 'alt' ? [[name, value]] : alt ? [[name, alt]] : [],
  )
  return renderer.renderToken(tokens, index, options)
}

/** Markdown as HTML for a note editor. Cards get back from `attachments` what their lines don't say. */
export function readMarkdown(markdown: string, attachments: NoteAttachment[]): string {
  const html = reader.render(markdown, { attachments })
  if (!html.includes('<img')) return html
  const { body } = new DOMParser().parseFromString(html, 'text/html')
  for (const image of body.querySelectorAll('img')) liftOutOfText(image)
  return body.innerHTML
}

/** Images are blocks in a note: one in the middle of a text divides it. */
function liftOutOfText(image: HTMLImageElement): void {
  const text = image.closest('p, h1, h2, h3, h4, h5, h6')
  if (!text) return
  const start = document.createRange()
  start.setStartBefore(text)
  start.setEndBefore(image)
  const before = start.extractContents()
  const isFirstInItem = text.parentElement!.localName === 'li' && !text.previousElementSibling
  if (before.textContent!.trim() || isFirstInItem) text.before(before)
  text.before(image)
  if (!text.textContent!.trim() && !text.querySelector('img')) text.remove()
}
