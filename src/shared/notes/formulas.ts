import type MarkdownIt from 'markdown-it'

const FORMULA_KINDS = [
  /\\\(.+?\\\)/,
  /\\\[(?=\s*\\[a-z]|\s+[^\s\\])[\s\S]+?\\\]/, // not the brackets of "\[1\]"
  /\$\$[\s\S]+?\$\$/,
  /\$(?=[^$\n]*[\\^_])[^\s$*_](?:[^$\n]*[^\s$])?\$(?!\d)/, // not "$5 or $6"
]
const FORMULA = new RegExp(FORMULA_KINDS.map(({ source }) => source).join('|'), 'iy')
/** The signs that begin and end a formula when each of them is alone on its line. */
const FORMULA_ENDS_BY_START: Record<string, string> = { '\\[': '\\]', $$: '$$' }

export const FORMULA_RULES = ['formula', 'formula_lines']

/**
 * Plugin for markdown-it that leaves formulas as they were written, for other programs to show. Models write
 * them between "\(" and "\)", "\[" and "\]", or dollar signs. Read as Markdown they would lose backslashes,
 * and a line with only "=" would turn them into a heading.
 */
export function keepFormulas(reader: MarkdownIt): void {
  reader.inline.ruler.before('escape', 'formula', (state, isProbe) => {
    FORMULA.lastIndex = state.pos
    const formula = FORMULA.exec(state.src)?.[0]
    if (!formula) return false
    if (!isProbe) {
      for (const [index, line] of formula.split('\n').entries()) {
        if (index > 0) state.push('softbreak', 'br', 0)
        // Removes the backslashes before "*" and "_" that notes get when they are copied as Markdown. No
        // formula needs them.
        state.pending += line.trim().replace(/\\(?=[*_])/g, '')
      }
    }
    state.pos += formula.length
    return true
  })

  reader.block.ruler.before(
    'table',
    'formula_lines',
    (state, line, endLine, isProbe) => {
      const textOf = (line: number) => state.src.slice(state.bMarks[line], state.eMarks[line]).trim()
      const end = FORMULA_ENDS_BY_START[textOf(line)]
      let last = line + 1
      while (end && last < endLine && !state.isEmpty(last) && textOf(last) !== end) last++
      if (last >= endLine || textOf(last) !== end) return false
      if (isProbe) return true
      state.push('paragraph_open', 'p', 1)
      const text = state.push('inline', '', 0)
      text.content = state.getLines(line, last + 1, state.blkIndent, false).trim()
      text.children = []
      state.push('paragraph_close', 'p', -1)
      state.line = last + 1
      return true
    },
    { alt: ['paragraph', 'reference', 'blockquote', 'list'] },
  )
}
