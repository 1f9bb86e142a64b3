import type MarkdownIt from 'markdown-it'

/**
 * Plugin for markdown-it that keeps lines like `[label]: address`, which would disappear from the text as
 * definitions of links. It keeps footnotes, since notes have none, and, except in documents, definitions that
 * no link uses: below a mail or in a log, the address is there to be read.
 */
export function keepUnusedDefinitions(reader: MarkdownIt): void {
  const { ruler } = reader.block
  const readParagraph = ruler.getRules('').at(-1)!
  type State = Parameters<typeof readParagraph>[0]

  const contentOf = (state: State, line: number) =>
    state.src.slice(state.bMarks[line]! + state.tShift[line]!, state.eMarks[line])

  /** Reads the lines from `start` on as a plain paragraph, which ends before line `end` at the latest. */
  const readLines = (state: State, start: number, end: number) => {
    const { lineMax } = state
    state.lineMax = end
    readParagraph(state, start, end, false)
    state.lineMax = lineMax
  }

  ruler.before('reference', 'footnote', (state, line, _endLine, isProbe) => {
    const isFootnote = (line: number) => /^\[\^[^\]]+\]:/.test(contentOf(state, line))
    if (isProbe || !isFootnote(line)) return false
    let end = state.lineMax
    // In a document, each footnote becomes a paragraph, unless a backslash joins it to the line above. Elsewhere,
    // footnotes on consecutive lines share one.
    if (state.env.origin === 'document') {
      end = line + 1
      while (end < state.lineMax && (!isFootnote(end) || contentOf(state, end - 1).endsWith('\\'))) end++
    }
    readLines(state, line, end)
    return true
  })

  ruler.before('reference', 'unused_definition', (state, line, _endLine, isProbe) => {
    if (isProbe) return false
    const [, label, address = ''] = /^\[([^\]]+)\]:\s*(\S*)/.exec(contentOf(state, line)) ?? []
    if (!label) return false
    state.env.usedLabels ??= findUsedLabels(state.src)
    // In a document, unused definitions disappear as well, since they aren't meant to be read. A line such as
    // "[Ada]: yes" only looks like one.
    const isHidden = state.env.origin === 'document' && /^$|[./:#<]/.test(address)
    if (isHidden || state.env.usedLabels.has(label.toLowerCase())) return false
    readLines(state, line, line + 1)
    return true
  })
}

/** Labels that links refer to. "See [1]" doesn't count as a link, so the address of [1] stays visible. */
function findUsedLabels(text: string): Set<string> {
  const labels = new Set<string>()
  for (const { 1: label, 2: next, index } of text.matchAll(/\[([^[\]]+)\](?!\()(:?)/g)) {
    const isReference = text[index - 1] === ']'
    if (isReference || (!next && /\D/.test(label!))) labels.add(label!.toLowerCase())
  }
  return labels
}
