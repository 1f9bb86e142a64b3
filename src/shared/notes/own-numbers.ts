import type MarkdownIt from 'markdown-it'

type Token = ReturnType<MarkdownIt['parse']>[number]

interface ListReading {
  /** Whoever puts an item into a list, or takes one out, leaves the counting to the reader. */
  isEdited?: boolean
}

/**
 * For a reader of Markdown: dates and answers have numbers of their own, as "3. June" and "17. June". A list would count them
 * anew, so they are lines of the text.
 */
export function keepOwnNumbers(reader: MarkdownIt): void {
  reader.core.ruler.after('block', 'own_numbers', state => {
    const { isEdited = false }: ListReading = state.env
    state.tokens = withNumbersAsWritten(state.tokens, state.Token, isEdited)
  })
}

interface NumberedList {
  numbers: number[]
  /** Those of the list and its items, not of what they hold. */
  tokens: Token[]
}

function withNumbersAsWritten(
  tokens: Token[],
  NewToken: new (...args: [string, string, 1 | 0 | -1]) => Token,
  isEdited: boolean,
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
    const isList = isCounted(list.numbers) || (isEdited && list.numbers[0] === 1)
    if (!isList) for (const part of list.tokens) dissolved.add(part)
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
