// In texts that nobody wrote as Markdown, some signs only look like it.
import type MarkdownIt from 'markdown-it'

type InlineRule = Parameters<MarkdownIt['inline']['ruler']['push']>[1]
type Token = ReturnType<MarkdownIt['parse']>[number]

const NAME = /(?<!\w)__(?:[a-z\d_]+|[A-Z\d_]+)__(?!\w)/y
/** Chinese goes on behind it without a blank. */
const ADDRESS =
  /(?<=\bhttps?):\/\/(?:(?!\*\*[^/])[^\s<>[\]`\\\u3000-\u303f\uff01-\uff60“”‘’…])+(?<![.,:;!?'*_~)])/iy
const FILE_PATH = /(?<=\b[a-z]):\\[^\s<>|"`]*|\\\\\w[^\s<>|"`]*/iy
const STAR_IN_WORD = /(?<=[\w/])\*+(?=[\w.])/y
const STAR = 0x2a

const LITERAL_SIGNS = { name: NAME, address: ADDRESS, file_path: FILE_PATH }

export const LITERAL_SIGN_RULES = ['star_in_word', ...Object.keys(LITERAL_SIGNS)]

/** "2*3*4", "a*b*c" and "src/*.js" have no word in italics: none begins within another, though it may end there. */
export function keepStarsInWords(reader: MarkdownIt): void {
  const keep = literal(STAR_IN_WORD)
  reader.inline.ruler.before('emphasis', 'star_in_word', (state, isProbe) => {
    let open = 0
    for (const { marker, open: canOpen, close } of state.delimiters) {
      if (marker === STAR) open += close && open > 0 ? -1 : Number(canOpen)
    }
    const isTimes = /^\d\*\d/.test(state.src.slice(state.pos - 1, state.pos + 2))
    return (open === 0 || isTimes) && keep(state, isProbe)
  })
}

/**
 * `__init__` is a name in a program, not a bold word, the stars of an address belong to it, and in the path of a file a
 * backslash isn't there for the sign behind it.
 */
export function keepLiteralSigns(reader: MarkdownIt): void {
  for (const [name, pattern] of Object.entries(LITERAL_SIGNS)) {
    reader.inline.ruler.before('escape', name, literal(pattern))
  }
  reader.core.ruler.after('block', 'numbers', state => {
    state.tokens = withNumbersAsWritten(state.tokens, state.Token)
  })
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

interface NumberedList {
  numbers: number[]
  /** Those of the list and its items, not of what they hold. */
  tokens: Token[]
}

/** Dates and answers have numbers of their own, as "3. June" and "17. June": a list would count them anew. */
function withNumbersAsWritten(
  tokens: Token[],
  NewToken: new (...args: [string, string, 1 | 0 | -1]) => Token,
) {
  const open: NumberedList[] = []
  const dissolved = new Set<Token>()
  for (const token of tokens) {
    if (/_list_open$/.test(token.type)) open.push({ numbers: [], tokens: [] })
    const list = open.at(-1)
    if (!list || !/list/.test(token.type)) continue
    list.tokens.push(token)
    if (token.type === 'list_item_open') list.numbers.push(Number(token.info))
    if (!/_list_close$/.test(token.type)) continue
    open.pop()
    if (!isCounted(list.numbers)) for (const part of list.tokens) dissolved.add(part)
  }
  if (dissolved.size === 0) return tokens
  return tokens.flatMap((token, index) => {
    // The lines of a list without empty ones are no paragraphs.
    token.hidden = false
    if (!dissolved.has(token)) return token
    if (token.type !== 'list_item_open') return []
    const number = `${token.info}${token.markup}`
    const line = tokens[index + 2]!
    if (tokens[index + 1]!.type === 'paragraph_open') {
      line.content = `${number} ${line.content}`
      return []
    }
    const text = Object.assign(new NewToken('inline', '', 0), { content: number, children: [] })
    return [new NewToken('paragraph_open', 'p', 1), text, new NewToken('paragraph_close', 'p', -1)]
  })
}

/** Lists without numbers are, too, and those that leave the counting to the reader: "1." each time. */
function isCounted(numbers: number[]): boolean {
  const [first = 0] = numbers
  return (
    numbers.every((number, index) => number === first + index) ||
    (first <= 1 && numbers.every(number => number === first))
  )
}
