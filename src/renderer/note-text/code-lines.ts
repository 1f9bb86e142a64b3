import type MarkdownIt from 'markdown-it'

const CODE_LINES = [
  /[{}[\];=\\(]$|\w\(.*\)[:,;]?$|\/>$|<\/\w+>$/, // ends like a statement or a part of one
  /^\s*(?:#|\/\/|\/\*|\*\/|<\/|[}\])]|\$ |@\w+$|<\w[^>]*>$)/, // begins like a statement or a comment
  /^\s*(?:(?:def|return|import|elif|const|function|echo|raise|SELECT|FROM|WHERE)\b|(?:try|else):)/,
  /^\s*(?:(?:npm|git|sudo|pip|cd|apt) \S|[a-z][\w./-]*\s(?:.*\s)?--?[a-z])/, // a shell command
  /^\s*(?:- )?(?:"[^"]+":|[a-z][\w-]*:(?:\s+\S+)?$)/, // a key and its value
  /[\w\])] ?(?:[:+=]?=|[=-]>) ?\S|\$\w|&&|\|\||::|\w\(\)/,
  /^[^\p{L}\p{N}]{2,}$/u, // only symbols, as in a text drawing
]
const LEAST_CODE_SHARE = 0.4

/**
 * Whether a text looks like code. Addresses, poems and novels are often indented like code, but few of their
 * lines look like it.
 */
export function hasLinesOfCode(text: string): boolean {
  const lines = text.split(/\s*\n/).filter(Boolean)
  const code = lines.filter(line => CODE_LINES.some(pattern => pattern.test(line)))
  return code.length / lines.length >= LEAST_CODE_SHARE
}

/**
 * Plugin for markdown-it: an indented block of pasted text becomes code only if it looks like code. Text that
 * was not written as Markdown may be indented for other reasons.
 */
export function keepIndentedText(reader: MarkdownIt): void {
  reader.block.ruler.before('code', 'indented_text', (state, line, endLine, isProbe) => {
    const { blkIndent, sCount } = state
    const isIndented = (line: number) => sCount[line]! - blkIndent >= 4
    if (isProbe || state.env.origin !== 'clipboard' || !isIndented(line)) return false
    let end = line + 1
    while (end < endLine && (state.isEmpty(end) || isIndented(end))) end++
    if (hasLinesOfCode(state.getLines(line, end, blkIndent, false))) return false
    state.blkIndent = sCount[line]!
    state.md.block.tokenize(state, line, end)
    state.blkIndent = blkIndent
    return true
  })
}
