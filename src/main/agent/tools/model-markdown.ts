// Language models write Markdown that isn't quite: what they mean by it is clear to a reader, but not to a parser.
import { stripMarkdownFence } from '#shared/notes/markdown-renderer'
import { isMarkup } from '#shared/text/html'

/** The text alone, without what models put around it or escape it with. */
export function bareText(written: string): string {
  return withoutFence(stripMarkdownFence(withRealLineBreaks(written).replace(/\r\n?/g, '\n')))
}

/** Some escape a text twice. A path, a formula or a line of code may hold the same two signs. */
function withRealLineBreaks(text: string): string {
  if (text.includes('\n')) return text
  if (isMarkup(text)) return text.replace(/(?<=>)(?:\\n)+(?=\s*(?:<|$))/g, '\n')
  const isMeant = !/[a-z]:\\|`|\\n(?:["']|(?:abla|eq|u)\b)/i.test(text)
  return isMeant ? text.replace(/(?:\\r)?\\n/g, '\n') : text
}

const WHOLE_FENCE = /^\s*```(html)?[^\S\n]*\n(.*)\n\s*```\s*$/is

/** What stands in a fence without a name is code, unless it has formatting itself. */
function withoutFence(text: string): string {
  const [, isHtml, enclosed = ''] = WHOLE_FENCE.exec(text) ?? []
  const isText = isHtml || /\*\*\S[^*\n]*\*\*|^#{2,6} |^\s*[-*] \[[ x]\] /im.test(enclosed)
  return isText && !enclosed.includes('```') ? enclosed : text
}

const ITEM = /^(\s*)([-*+•●▪◦‣]|\d{1,9}[.)])\s+(?=\S)/

interface Item {
  /** As it was written. */
  indent: number
  /** How far its text and what belongs to it must stand from the margin. */
  textIndent: number
}

/**
 * Indents each item as far as the standard asks, which depends on the width of the sign above it: models take two or four
 * blanks everywhere.
 */
export function straightenLists(text: string): string {
  const items: Item[] = []
  let fence: { sign: string; shift: number } | null = null
  let isAfterItem = false
  return text
    .split('\n')
    .map(line => {
      const indent = widthOf(/^\s*/.exec(line)![0])
      const content = line.trimStart()
      if (fence) {
        const { sign, shift } = fence
        if (content.startsWith(sign)) fence = null
        return content && indented(content, indent + shift)
      }
      const mark = /^([-*_])(?: *\1){2,} *$/.test(content) ? null : ITEM.exec(line)
      while (content && items.length > 0 && items.at(-1)!.indent > indent - 2) items.pop()
      // What stands at the margin again is no part of the last item.
      const gap = isAfterItem && !mark && items.length === 0 ? '\n' : ''
      isAfterItem = content !== '' && items.length + Number(mark !== null) > 0
      if (!content) return ''
      const parent = items.at(-1)?.textIndent ?? 0
      if (mark) {
        const sign = /^[•●▪◦‣]$/.test(mark[2]!) ? '-' : mark[2]!
        items.push({ indent, textIndent: parent + sign.length + 1 })
        return indented(`${sign} ${line.slice(mark[0].length)}`, parent)
      }
      const sign = /^(?:`{3,}|~{3,})/.exec(content)?.[0]
      if (sign) fence = { sign, shift: parent - indent }
      return gap + indented(content, parent)
    })
    .join('\n')
}

const widthOf = (blanks: string) => blanks.replaceAll('\t', '    ').length
const indented = (content: string, indent: number) => ' '.repeat(Math.max(indent, 0)) + content
