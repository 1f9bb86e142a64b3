import MarkdownIt from 'markdown-it'
import readChineseEmphasis from 'markdown-it-cjk-friendly'
import { readTaskLists } from '#shared/notes/markdown-renderer'
import { codeLanguageClass } from '#shared/notes/note-html'
import type { NoteAttachment } from '#shared/notes/records'
import { cardAttributes } from './attachment-card'
import { EMPTY_LINE, readCardLine } from './markdown-signs'

const reader = new MarkdownIt({ html: true, breaks: true })
reader.use(readChineseEmphasis).use(readTaskLists)

// Addresses stay as they were written. Which of them a note may hold, its sanitiser says.
reader.validateLink = () => true
reader.normalizeLink = address => address
reader.normalizeLinkText = address => address

reader.core.ruler.before('inline', 'empty_texts', ({ tokens }) => {
  for (const token of tokens) {
    if (token.type !== 'inline') continue
    token.content = token.content
      // Whoever writes on an empty line doesn't see what it holds.
      .replace(EMPTY_LINE, '')
      // A task may have no text yet.
      .replace(/^\[[ xX]\]$/, '$& ')
  }
})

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

/** Markdown as HTML for a note editor. Cards get back from `attachments` what their lines don't say. */
export function readMarkdown(markdown: string, attachments: NoteAttachment[]): string {
  return reader.render(markdown, { attachments })
}
