/** A shorter line that ends a thought was meant, and a longer one is a paragraph. */
const SHORTEST_FULL_LINE = 50
const LONGEST_FULL_LINE = 120

const LINE_END = /(?<! {2}|\\)\n/g
const UNFINISHED_LINE_END = /(?<! {2}|[\\.!?:;])\n(?=\s*[\p{Ll}(])|(?<=[\p{Ll},])\n(?=\s*[`[*_])/gu

/**
 * The paragraphs of a document without the line breaks that only keep its lines short. Where no line is full, all are meant.
 * Chinese is never wrapped by hand.
 */
export function unwrapLines(paragraphs: string[]): string[] {
  if (!paragraphs.some(isWrapped)) return paragraphs
  return paragraphs.map(text =>
    /\p{sc=Han}/u.test(text) ? text : text.replace(isWrapped(text) ? LINE_END : UNFINISHED_LINE_END, ' '),
  )
}

function isWrapped(paragraph: string): boolean {
  const brokenLines = paragraph.split('\n').slice(0, -1)
  return brokenLines.some(({ length }) => length >= SHORTEST_FULL_LINE && length <= LONGEST_FULL_LINE)
}
