// Repairs Markdown that language models write slightly wrong: readers understand it, but parsers don't.
import { stripMarkdownFence } from '#shared/notes/markdown-renderer'
import { isAllowedNoteTag } from '#shared/notes/note-html'
import { isMarkup } from '#shared/text/html'

/** Removes what models put around a text, such as a code fence, and converts escaped line breaks. */
export function bareText(written: string): string {
  return withoutFence(stripMarkdownFence(withRealLineBreaks(written).replace(/\r\n?/g, '\n')))
}

/**
 * Replaces the two characters `\n` by a line break if the text has no real ones, since some models write line
 * breaks that way. In a path, a formula or code they may be meant as they are, and stay.
 */
function withRealLineBreaks(text: string): string {
  if (text.includes('\n')) return text
  if (isMarkup(text))
    return text.replace(/(?<=<(?:\/(?:p|h\d|li|pre|table)|\/?[uo]l)>)(?:\\n)+(?=\s*(?:<|$))/g, '\n')
  const isMeant = !/[a-z]:\\|`|\\n(?:["']|(?:abla|eq|u)\b)/i.test(text)
  return isMeant ? text.replace(/(?:\\r)?\\n/g, '\n') : text
}

const WHOLE_FENCE = /^\s*```(html)?[^\S\n]*\n(.*)\n\s*```\s*$/is
const FORMATTING = /\*\*\S[^*\n]*\*\*|^#{2,6} |^\s*[-*] \[[ x]\] /im

/**
 * Removes a code fence around formatted text, which models add by mistake. Around any other text it means
 * code and stays.
 */
function withoutFence(text: string): string {
  const [, isHtml, enclosed = ''] = WHOLE_FENCE.exec(text) ?? []
  const isText = isHtml ? isPlainMarkup(enclosed) : FORMATTING.test(enclosed)
  return isText && !enclosed.includes('```') ? enclosed : text
}

/**
 * Whether the HTML uses only what notes support. Anything else may be a web page that the user wants to keep
 * as code.
 */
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
  /** Indentation of the list item in the original text. */
  indent: number
  /** Indentation in the result for the text of the list item and everything below it. */
  textIndent: number
}

/**
 * Corrects the indentation of lists and adds missing empty lines between blocks. In Markdown, a nested item
 * has to be indented by the width of the marker above it, but models mostly take two or four blanks. Code
 * blocks move along with their list item and stay as they are otherwise.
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
      // Separate this line by an empty one: text at the margin doesn't belong to the list above, and dashes
      // must not turn the line above into a heading.
      const isApart =
        (lineAbove === 'item' && items.length === 0) || (lineAbove === 'other' && /^-+\s*$/.test(content))
      lineAbove = items.length > 0 ? 'item' : 'other'
      return (isApart ? '\n' : '') + indented(content.replace(END_OF_BLOCK, '$1\n\n'), parent)
    })
    .join('\n')
}

const widthOf = (blanks: string) => blanks.replaceAll('\t', '    ').length
const indented = (content: string, indent: number) => ' '.repeat(Math.max(indent, 0)) + content
