// In texts that nobody wrote as Markdown, some signs only look like it.
import type MarkdownIt from 'markdown-it'
import { FORMULA_RULES, keepFormulas } from './formulas'

type InlineRule = Parameters<MarkdownIt['inline']['ruler']['push']>[1]

const NAME = /(?<!\w)__(?:[a-z\d_]+|[A-Z\d_]+)__(?!\w)/y
/** Chinese goes on behind it without a blank. */
const ADDRESS =
  /(?<=\bhttps?):\/\/(?:(?!\*\*[^/])[^\s<>[\]`\\\u3000-\u303f\uff01-\uff60“”‘’…])+(?<![.,:;!?'*_~)])/iy
const FILE_PATH = /(?<=\b[a-z]):\\[^\s<>|"`]*|\\\\\w[^\s<>|"`]*/iy
/** No stars behind a word close what begins with these. */
const STARS_IN_WORD = /(?<=[\w/])(\*+)(?=[\w./])(?![^*]*[^*\s]\1(?![\w*]|\.\w))/y
/** Without blanks between the words, two stars are bold anywhere, but one multiplies. */
const STAR_IN_CHINESE = /(?<=[\w\p{sc=Han}])\*(?=[\w\p{sc=Han}])(?![^*]*[^*\s]\*(?![\w*\p{sc=Han}]))/uy
const STAR = 0x2a

const LITERAL_SIGNS = { name: NAME, address: ADDRESS, file_path: FILE_PATH }

export const LITERAL_SIGN_RULES = ['star_in_word', ...FORMULA_RULES, ...Object.keys(LITERAL_SIGNS)]

// "2*3*4", "a*b*c", "长*宽*高" and "src/**/*.js, lib/*.js" have nothing in italics.
export function keepStarsInWords(reader: MarkdownIt): void {
  const rules = [STARS_IN_WORD, STAR_IN_CHINESE].map(literal)
  const countOpenStars = openStarsCounter()
  reader.inline.ruler.before('emphasis', 'star_in_word', (state, isProbe) => {
    if (state.src.charCodeAt(state.pos) !== STAR) return false
    const isTimes = /^\d\*\d/.test(state.src.slice(state.pos - 1, state.pos + 2))
    return (isTimes || countOpenStars(state.delimiters) === 0) && rules.some(keep => keep(state, isProbe))
  })
}

type Delimiters = Parameters<InlineRule>[0]['delimiters']

/**
 * Counts the runs of stars that nothing has closed yet. A list that has grown is read on from its former end: reading all
 * of it again at each star of a long paragraph would take seconds.
 */
function openStarsCounter(): (delimiters: Delimiters) => number {
  const counts = new WeakMap<Delimiters, { open: number; read: number }>()
  return delimiters => {
    const count = counts.get(delimiters) ?? { open: 0, read: 0 }
    counts.set(delimiters, count)
    for (; count.read < delimiters.length; count.read++) {
      const { marker, token, open, close } = delimiters[count.read]!
      const beginsRun = delimiters[count.read - 1]?.token !== token - 1
      if (marker === STAR && beginsRun) count.open += close && count.open > 0 ? -1 : Number(open)
    }
    return count.open
  }
}

/**
 * `__init__` is a name in a program, not a bold word, the stars of an address belong to it, and in the path of a file a
 * backslash isn't there for the sign behind it.
 */
export function keepLiteralSigns(reader: MarkdownIt): void {
  reader.use(keepFormulas)
  for (const [name, pattern] of Object.entries(LITERAL_SIGNS)) {
    reader.inline.ruler.before('escape', name, literal(pattern))
  }
}

function literal(pattern: RegExp): InlineRule {
  return (state, isProbe) => {
    pattern.lastIndex = state.pos
    const text = pattern.exec(state.src)?.[0]
    if (!text) return false
    if (!isProbe) state.pending += text
    state.pos += text.length
    return true
  }
}
