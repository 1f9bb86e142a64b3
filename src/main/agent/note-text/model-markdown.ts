// Language models write Markdown that isn't quite: what they mean by it is clear to a reader, but not to a parser.
import { stripMarkdownFence } from '#shared/notes/markdown-renderer'
import { isAllowedNoteTag } from '#shared/notes/note-html'
import { isMarkup } from '#shared/text/html'

/** The text alone, without what models put around it or escape it with. */
export function bareText(written: string): string {
  return withoutFence(stripMarkdownFence(withRealLineBreaks(written).replace(/\r\n?/g, '\n')))
}

/** Some escape a text twice. A path, a formula or a line of code may hold the same two signs. */
function withRealLineBreaks(text: string): string {
  if (text.includes('\n')) return text
  if (isMarkup(text))
    return text.replace(/(?<=<(?:\/(?:p|h\d|li|pre|table)|\/?[uo]l)>)(?:\\n)+(?=\s*(?:<|$))/g, '\n')
  const isMeant = !/[a-z]:\\|`|\\n(?:["']|(?:abla|eq|u)\b)/i.test(text)
  return isMeant ? text.replace(/(?:\\r)?\\n/g, '\n') : text
}

const WHOLE_FENCE = /^\s*```(html)?[^\S\n]*\n(.*)\n\s*```\s*$/is
const FORMATTING = /\*\*\S[^*\n]*\*\*|^#{2,6} |^\s*[-*] \[[ x]\] /im

/** A fence around a text that is formatted itself is one too many. Around anything else it means code. */
function withoutFence(text: string): string {
  const [, isHtml, enclosed = ''] = WHOLE_FENCE.exec(text) ?? []
  const isText = isHtml ? isPlainMarkup(enclosed) : FORMATTING.test(enclosed)
  return isText && !enclosed.includes('```') ? enclosed : text
}

/** Whether it has nothing of a web page that somebody may want to keep as it is. */
function isPlainMarkup(html: string): boolean {
  const tags = Array.from(html.matchAll(/<\/?([a-z]\w*)([^>]*)/gi))
  return tags.every(
    ([, name, rest]) => isAllowedNoteTag(name!.toLowerCase()) && !/(?:class|style|id)=/i.test(rest!),
  )
}

const ITEM = /^(\s*)([-*+•●▪◦‣]|\d{1,9}[.)])\s+(?=\S)/
const RULE = /^([-*_])(?: *\1){2,} *$/
const END_OF_BLOCK = /(<\/(?:h[1-6]|p|[uo]l|table|div|pre|blockquote)>)[ \t]*(?=[^\s<]|$)/gi

interface Item {
  /** As it was written. */
  indent: number
  /** How far its text and what belongs to it must stand from the margin. */
  textIndent: number
}

/**
 * Indents each item as far as the standard asks, which depends on the width of the sign above it: models take two or four
 * blanks everywhere. Where something begins without an empty line before it, it gets one. Code stays as it is.
 */
export function straightenMarkdown(text: string): string {
  const items: Item[] = []
  let code: { end: string; shift: number } | null = null
  let lineAbove: 'empty' | 'item' | 'other' = 'empty'
  return text
    .split('\n')
    .map(line => {
      const indent = widthOf(/^\s*/.exec(line)![0])
      const content = line.trimStart()
      if (code) {
        const { end, shift } = code
        if (content.includes(end)) code = null
        return content && indented(content, indent + shift)
      }
      if (!content) {
        lineAbove = 'empty'
        return ''
      }
      const [mark, , sign = ''] = (!RULE.test(content) && ITEM.exec(line)) || []
      while (items.length > 0 && items.at(-1)!.indent > indent - 2) items.pop()
      const parent = items.at(-1)?.textIndent ?? 0
      if (mark) {
        items.push({ indent, textIndent: parent + sign.length + 1 })
        lineAbove = 'item'
        const knownSign = /^[•●▪◦‣]$/.test(sign) ? '*' : sign
        return indented(`${knownSign} ${line.slice(mark.length)}`, parent)
      }
      const end = /^(?:`{3,}|~{3,})/.exec(content)?.[0] ?? (/^<pre\b(?!.*<\/pre>)/i.test(content) && '</pre>')
      if (end) code = { end, shift: parent - indent }
      // At the margin again it is no part of the last item, and dashes don't make the line above a heading.
      const isApart =
        (lineAbove === 'item' && items.length === 0) || (lineAbove === 'other' && /^-+\s*$/.test(content))
      lineAbove = items.length > 0 ? 'item' : 'other'
      return (isApart ? '\n' : '') + indented(content.replace(END_OF_BLOCK, '$1\n\n'), parent)
    })
    .join('\n')
}

const widthOf = (blanks: string) => blanks.replaceAll('\t', '    ').length
const indented = (content: string, indent: number) => ' '.repeat(Math.max(indent, 0)) + content
