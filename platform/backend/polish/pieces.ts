/** Matches up to 2000 characters that end with a sentence or, where none ends, with a word. */
const PIECE =
  /[\s\S]{1,2000}(?:[.!?…]["”’)]*\s+|[。！？]["”』」]*\s*|\n\s*|$)|[\s\S]{1,2000}\s|[\s\S]{1,2000}/gu

/**
 * Cuts a long text into pieces, so that a model has room for an answer of the same length. Models on users'
 * computers forget the beginning of longer texts without reporting it.
 */
export const piecesOf = (text: string): string[] => text.match(PIECE) ?? [text]

const ENDS_WITHOUT_BLANK = /[。！？]["”』」]*$/u

/**
 * What stands between the translation of a piece and the next one: the line breaks of the original or else a
 * blank, which Chinese and Japanese sentences don't need.
 */
export function jointAfter(text: string, piece: string): string {
  const blank = piece.slice(piece.trimEnd().length)
  if (blank.includes('\n')) return blank
  return ENDS_WITHOUT_BLANK.test(text) ? '' : ' '
}
