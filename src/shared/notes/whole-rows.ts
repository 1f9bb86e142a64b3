import type MarkdownIt from 'markdown-it'

/**
 * Plugin for markdown-it: keeps the text of table rows that have more cells than the table has columns, as
 * when a row contains `a || b`. The standard drops the surplus cells; here their text is added to the last
 * cell.
 */
export function keepWholeRows(reader: MarkdownIt): void {
  reader.core.ruler.after('block', 'whole_rows', ({ tokens, src }) => {
    const lines = src.split('\n')
    let cells: string[] = []
    for (const [index, token] of tokens.entries()) {
      if (token.type === 'tr_open') cells = cellsOf(lines[token.map![0]]!)
      // Skips header cells: with surplus cells in its header, a text isn't read as a table.
      if (token.type !== 'td_close') continue
      cells.shift()
      const isLast = tokens[index + 1]!.type === 'tr_close'
      if (isLast && cells.length > 0) tokens[index - 1]!.content += ` |${cells.join('|').trimEnd()}`
    }
  })
}

/** Splits a table row into cells like markdown-it. The row may be indented, or stand in a quote. */
function cellsOf(line: string): string[] {
  const row = line.replace(/^[>\s]*\|?/, '').trimEnd()
  return row.replace(/(?<!\\)\|$/, '').split(/(?<!\\)\|/)
}
