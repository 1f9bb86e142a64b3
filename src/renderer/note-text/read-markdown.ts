import MarkdownIt from 'markdown-it'
import readChineseEmphasis from 'markdown-it-cjk-friendly'
import { keepNames, readTaskLists } from '#shared/notes/markdown-renderer'
import { codeLanguageClass } from '#shared/notes/note-html'
import type { NoteAttachment } from '#shared/notes/records'
import { cardAttributes } from './attachment-card'
import { EMPTY_LINE, readCardLine } from './markdown-signs'
import { arrangeNoteBlocks } from './note-blocks'

const EMPTY_LINE_SIGNS = new RegExp(`(?<=^(\\[[ xX]\\] )?)${EMPTY_LINE}|${EMPTY_LINE}$`, 'gm')

const SHORTEST_WRAPPED_LINE = 60

type Token = ReturnType<MarkdownIt['parse']>[number]

const reader = new MarkdownIt({ html: true, breaks: true })
reader.use(readChineseEmphasis).use(readTaskLists).use(keepNames)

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

const readParagraph = reader.block.ruler.getRules('').at(-1)!

// Notes know no footnotes, but keep what was written. The package would take some for the address of a link.
reader.block.ruler.before('reference', 'footnote', (state, line, _endLine, isProbe) => {
  const isFootnote = (line: number) => state.src.startsWith('[^', state.bMarks[line]! + state.tShift[line]!)
  if (isProbe || !isFootnote(line)) return false
  const { lineMax, env } = state
  let end = line + 1
  // In documents each begins on a line of its own, and goes on to be one only there.
  while (end < lineMax && !(env.unwrapsLines && isFootnote(end))) end++
  state.lineMax = end
  readParagraph(state, line, end, false)
  state.lineMax = lineMax
  return true
})

const { escapeHtml } = reader.utils

reader.renderer.rules.fence = (tokens, index) => {
  const { info, content } = tokens[index]!
  return codeBlock(content, codeLanguageClass(`language-${info.trim().split(/\s+/)[0]}`))
}

reader.renderer.rules.code_block = (tokens, index) => codeBlock(tokens[index]!.content)

function codeBlock(code: string, language?: string | null): string {
  const attribute = language ? ` class="${language}"` : ''
  return `<pre><code${attribute}>${escapeHtml(code.replace(/\n$/, ''))}</code></pre>`
}

reader.renderer.rules.image = (tokens, index, options, _env, renderer) => {
  const image = tokens[index]!
  const alt = reader.utils.unescapeAll(image.content)
  image.attrs = image.attrs!.flatMap(([name, value]) =>
    name !== 'alt' ? [[name, value]] : alt ? [[name, alt]] : [],
  )
  return renderer.renderToken(tokens, index, options)
}

reader.renderer.rules.hardbreak = () => '<br>'

reader.renderer.rules.softbreak = (tokens, index, _options, { unwrapsLines }: ReadingOptions) =>
  unwrapsLines && endsAtMargin(tokens, index) ? ' ' : '<br>'

/** Whether a line ends where it was full. Chinese texts are never wrapped by hand. */
function endsAtMargin(tokens: Token[], end: number): boolean {
  let start = end
  while (start > 0 && !/break$/.test(tokens[start - 1]!.type)) start--
  const line = tokens.slice(start, end).reduce((text, { content }) => text + content, '')
  return line.length >= SHORTEST_WRAPPED_LINE && !/\p{sc=Han}/u.test(line)
}

interface ReadingOptions {
  /** Gives back to cards what their lines don't say. */
  attachments: NoteAttachment[]
  /** For texts that may have been written to a fixed width. In others each line is a line. */
  unwrapsLines: boolean
  /** For texts that may not have been meant as Markdown: `__init__` stays what it is. */
  keepsNames: boolean
}

/** Markdown as HTML for a note editor. */
export function readMarkdown(markdown: string, options: ReadingOptions): string {
  reader.inline.ruler[options.keepsNames ? 'enable' : 'disable'](['name', 'address'])
  const { body } = new DOMParser().parseFromString(reader.render(markdown, options), 'text/html')
  arrangeNoteBlocks(body)
  return body.innerHTML
}
