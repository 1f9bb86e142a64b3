// Plugins for markdown-it that keep signs which only look like Markdown.
import type MarkdownIt from 'markdown-it'
import { FORMULA_RULES, keepFormulas } from './formulas'

type InlineRule = Parameters<MarkdownIt['inline']['ruler']['push']>[1]

const NAME = /(?<!\w)__(?:[a-z\d_]+|[A-Z\d_]+)__(?!\w)/y
/** Matches a web address. It ends at Chinese punctuation, since Chinese text goes on without a blank. */
const ADDRESS =
  /(?<=\bhttps?):\/\/(?:(?!\*\*[^/])[^\s<>[\]`\\\u3000-\u303f\uff01-\uff60“”‘’…])+(?<![.,:;!?'*_~)])/iy
const FILE_PATH = /(?<=\b[a-z]):\\[^\s<>|"`]*|\\\\\w[^\s<>|"`]*/iy
/** Matches stars inside a word, unless later stars close the emphasis that they would begin. */
const STARS_IN_WORD = /(?<=[\w/])(\*+)(?=[\w./])(?![^*]*[^*\s]\1(?![\w*]|\.\w))/y
/**
 * Matches a single star between Chinese characters or letters, where it means multiplication. Two stars in
 * that place still mean bold: Chinese has no blanks between words.
 */
const STAR_IN_CHINESE = /(?<=[\w\p{sc=Han}])\*(?=[\w\p{sc=Han}])(?![^*]*[^*\s]\*(?![\w*\p{sc=Han}]))/uy
const STAR = 0x2a

const LITERAL_SIGNS = { name: NAME, address: ADDRESS, file_path: FILE_PATH }

export const LITERAL_SIGN_RULES = ['star_in_word', ...FORMULA_RULES, ...Object.keys(LITERAL_SIGNS)]

// Plugin for markdown-it that keeps the stars in "2*3*4", "a*b*c", "长*宽*高" and "src/**/*.js, lib/*.js": they
// don't stand for italics.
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
 * Returns a function that counts the runs of stars which are still open. For a list that has grown, it counts
 * only the new part: counting all of it at each star of a long paragraph would take seconds.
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
 * Plugin for markdown-it that keeps names such as `__init__`, the stars in web addresses, the backslashes in
 * file paths, and formulas.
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
