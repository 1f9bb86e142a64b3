// Finds what is language in a text, line by line, so that lists, code, addresses and other Markdown stay as they are.

export const FENCE = /^\s*(?:```|~~~)/
/** A row of a table, or a line that is only drawn. */
export const DRAWN_LINE = /^\s*(?:\||(?:[-*_=]\s*){3,}$)/
/** What makes a line a heading, a quotation or an item. */
export const LINE_MARK = /^\s*(?:(?:#{1,6}|>|[-*+]|\d+[.)])\s+)*(?:\[[ x]\]\s+)?/i
/** Code, addresses and tags are no language. */
const LITERAL = /(`[^`]*`|<[^<>]*>|\]\([^()]*\)|(?:https?:\/\/|www\.)\S+|[\w.+-]{1,64}@[\w.-]+)/

type Change = (words: string) => string

/** A change of the language in all lines, not of what marks them. */
export function changeLanguage(text: string, change: Change): string {
  return changeLines(text, (mark, body) => mark + changeWords(body, change))
}

export const changeWords = (text: string, change: Change) =>
  text
    .split(LITERAL)
    .map((part, index) => (index % 2 ? part : change(part)))
    .join('')

/** Lines that become null are gone. */
export function changeLines(text: string, change: (mark: string, body: string) => string | null): string {
  let isCode = false
  return text
    .split('\n')
    .map(line => {
      const isFence = FENCE.test(line)
      if (isFence) isCode = !isCode
      if (isFence || isCode || DRAWN_LINE.test(line)) return line
      const [mark] = line.match(LINE_MARK)!
      return change(mark, line.slice(mark.length))
    })
    .filter(line => line !== null)
    .join('\n')
}
