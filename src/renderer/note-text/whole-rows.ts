import type MarkdownIt from 'markdown-it'

/**
 * For a reader of Markdown: the standard drops what a row has more than its table, as where somebody wrote `a || b`. It stays
 * in the last cell.
 */
export function keepWholeRows(reader: MarkdownIt): void {
  reader.core.ruler.after('block', 'whole_rows', ({ tokens, src }) => {
    const lines = src.split('\n')
    let cells: string[] = []
    for (const [index, token] of tokens.entries()) {
      if (token.type === 'tr_open') cells = cellsOf(lines[token.map![0]]!)
      if (!/^t[dh]_close$/.test(token.type)) continue
      cells.shift()
      const isLast = tokens[index + 1]!.type === 'tr_close'
      if (isLast && cells.length > 0) tokens[index - 1]!.content += ` |${cells.join('|').trimEnd()}`
    }
  })
}

/** As the package divides a row, which may stand in a quote or in an item. */
function cellsOf(line: string): string[] {
  const row = line.replace(/^[>\s]*\|?/, '').trimEnd()
  return row.replace(/(?<!\\)\|$/, '').split(/(?<!\\)\|/)
}
