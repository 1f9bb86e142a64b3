import type MarkdownIt from 'markdown-it'

const CODE_LINES = [
  /[{}[\];=\\(]$|\w\(.*\)[:,;]?$|\/>$|<\/\w+>$/, // ends as a command or a part of one
  /^\s*(?:#|\/\/|\/\*|\*\/|<\/|[}\])]|\$ |@\w+$|<\w[^>]*>$)/, // begins so
  /^\s*(?:(?:def|return|import|elif|const|function|echo|raise|SELECT|FROM|WHERE)\b|(?:try|else):)/,
  /^\s*(?:(?:npm|git|sudo|pip|cd|apt) \S|[a-z][\w./-]*\s(?:.*\s)?--?[a-z])/, // a command of the shell
  /^\s*(?:- )?(?:"[^"]+":|[a-z][\w-]*:(?:\s+\S+)?$)/, // a value with its name
  /[\w\])] ?(?:[:+=]?=|[=-]>) ?\S|\$\w|&&|\|\||::|\w\(\)/,
  /^[^\p{L}\p{N}]{2,}$/u, // a drawing
]
const LEAST_CODE_SHARE = 0.4

/** Addresses, poems and the paragraphs of a novel are indented as programs are, but few of their lines look like one. */
export function hasLinesOfCode(text: string): boolean {
  const lines = text.split(/\s*\n/).filter(Boolean)
  const code = lines.filter(line => CODE_LINES.some(pattern => pattern.test(line)))
  return code.length / lines.length >= LEAST_CODE_SHARE
}

/** For a reader of Markdown: whoever didn't write any may have indented other texts than code. */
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
