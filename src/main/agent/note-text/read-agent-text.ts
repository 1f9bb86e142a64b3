/// <reference path="../web/domino.d.ts" />
import { createDocument } from '@mixmark-io/domino'
import {
  protectAddresses,
  protectNonMarkup,
  readProtectedText,
  restoreNonMarkup,
} from '#shared/notes/foreign-tags'
import { keepLiteralSigns } from '#shared/notes/literal-signs'
import { createMarkdownRenderer } from '#shared/notes/markdown-renderer'
import { keepOwnNumbers } from '#shared/notes/own-numbers'
import { isMarkup } from '#shared/text/html'
import { arrangeNoteMarkup, isBlock } from './arrange-note-markup'
import { bareText, straightenMarkdown } from './model-markdown'
import { sanitizeAgentHtml } from './sanitize-agent-html'

/**
 * Converts the text of a model to note HTML. It may contain Markdown, HTML and plain text at the same time.
 */
export function readAgentText(text: string, original = ''): string {
  const written = protectNonMarkup(bareText(text))
  const html = isWholeHtml(written)
    ? readBoldSigns(protectAddresses(written), original)
    : readMarkdown(written)
  return restoreNonMarkup(plainNoteHtml(html, original))
}

/**
 * Reduces HTML to what notes support. Of the pictures, only attachments and those of the original note stay:
 * showing a new one would send its address, with any data in it, to a foreign server.
 */
export function plainNoteHtml(html: string, original: string): string {
  const { body } = createDocument(sanitizeAgentHtml(html), true)
  const pictures = Array.from(createDocument(original, true).body.querySelectorAll('img'))
  arrangeNoteMarkup(body, new Set(pictures.map(picture => picture.getAttribute('src') ?? '')))
  return body.innerHTML
}

/**
 * Converts `**` to bold text, since models use this Markdown sign in HTML, too. Where the original note has
 * the same characters, they stay.
 */
function readBoldSigns(html: string, original: string): string {
  return html.replace(
    /<(pre|code)\b.*?<\/\1>|(?<![\w*])\*\*(?=\S)([^*<>]+)(?<=\S)\*\*(?![\w*])/gs,
    (written, _code, words?: string) =>
      words && !original.includes(written) ? `<strong>${words}</strong>` : written,
  )
}

/** Whether all text is inside HTML blocks, so that nothing can be Markdown. */
function isWholeHtml(text: string): boolean {
  if (!isMarkup(text)) return false
  const { childNodes } = createDocument(text, true).body
  return Array.from(childNodes).every(node => isBlock(node) || !node.textContent.trim())
}

const reader = createMarkdownRenderer().set({ html: true })
reader.use(readProtectedText).use(keepLiteralSigns).use(keepOwnNumbers)

// Makes a paragraph of each line, as if the user had typed the text.
reader.core.ruler.push('note_lines', state => {
  state.tokens = state.tokens.flatMap((token, index, tokens) => {
    token.hidden = false
    if (token.type !== 'inline' || tokens[index - 1]?.type !== 'paragraph_open') return token
    let depth = 0
    const lines: (typeof state.tokens)[] = [[]]
    for (const part of token.children ?? []) {
      depth += part.nesting
      if (part.type === 'softbreak' && depth === 0) lines.push([])
      else lines.at(-1)!.push(part)
    }
    return lines.flatMap((children, line) => {
      const inline = Object.assign(new state.Token('inline', '', 0), { children })
      if (line === 0) return inline
      return [new state.Token('paragraph_close', 'p', -1), new state.Token('paragraph_open', 'p', 1), inline]
    })
  })
})

// Keeps all pictures here: `plainNoteHtml` removes those that may not stay.
reader.renderer.rules.image = (tokens, index) => {
  const image = tokens[index]!
  const [source, alt] = [image.attrGet('src') ?? '', image.content].map(reader.utils.escapeHtml)
  return `<img src="${source}" alt="${alt}">`
}

function readMarkdown(text: string): string {
  return reader
    .render(straightenMarkdown(text))
    .replaceAll('\n</code></pre>', '</code></pre>')
    .replaceAll('<p></p>', '')
}
