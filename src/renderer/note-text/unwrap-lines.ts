/**
 * Lengths of a line that may have been wrapped at a fixed width. A shorter line that ends a sentence was
 * broken on purpose, and a longer one is a whole paragraph.
 */
const SHORTEST_FULL_LINE = 50
const LONGEST_FULL_LINE = 120

const LINE_END = /(?<! {2}|\\)\n/g
const UNFINISHED_LINE_END = /(?<! {2}|[\\.!?:;])\n(?=\s*[\p{Ll}(])|(?<=[\p{Ll},])\n(?=\s*[`[*_])/gu

/**
 * Removes line breaks that only wrap the lines of a document at a fixed width. Keeps all line breaks when no
 * line is as long as wrapped lines are, and those of Chinese paragraphs, which are rarely wrapped by hand.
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
