import type MarkdownIt from 'markdown-it'

/**
 * For a reader of Markdown: lines that would disappear as the address of a link, and stay. Notes know no footnotes, but keep
 * what was written; and below a mail or in a log an address is there to be read.
 */
export function keepUnusedDefinitions(reader: MarkdownIt): void {
  const { ruler } = reader.block
  const readParagraph = ruler.getRules('').at(-1)!
  type State = Parameters<typeof readParagraph>[0]

  const contentOf = (state: State, line: number) =>
    state.src.slice(state.bMarks[line]! + state.tShift[line]!, state.eMarks[line])

  /** Ends there, whatever follows. */
  const readLines = (state: State, start: number, end: number) => {
    const { lineMax } = state
    state.lineMax = end
    readParagraph(state, start, end, false)
    state.lineMax = lineMax
  }

  ruler.before('reference', 'footnote', (state, line, _endLine, isProbe) => {
    const isFootnote = (line: number) => contentOf(state, line).startsWith('[^')
    if (isProbe || !isFootnote(line)) return false
    let end = line + 1
    // In documents each begins on a line of its own, and goes on to be one only there.
    while (end < state.lineMax && !(state.env.origin === 'document' && isFootnote(end))) end++
    readLines(state, line, end)
    return true
  })

  ruler.before('reference', 'unused_definition', (state, line, _endLine, isProbe) => {
    // Whoever has a document doesn't miss them.
    if (isProbe || state.env.origin === 'document') return false
    const label = /^\[([^\]]+)\]:/.exec(contentOf(state, line))?.[1]
    state.env.references ??= findReferences(state.src)
    if (!label || state.env.references.has(label.toLowerCase())) return false
    readLines(state, line, line + 1)
    return true
  })
}

/** The labels that links refer to. "See [1]" is none: it would lose the address, and the brackets. */
function findReferences(text: string): Set<string> {
  const labels = new Set<string>()
  for (const { 1: label, index } of text.matchAll(/\[([^[\]]+)\](?![:(])/g)) {
    if (/\D/.test(label!) || text[index - 1] === ']') labels.add(label!.toLowerCase())
  }
  return labels
}
