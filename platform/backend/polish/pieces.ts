/** Ends with a sentence where there is one, else with a word. */
const PIECE =
  /[\s\S]{1,2000}(?:[.!?…]["”’)]*\s+|[。！？]["”』」]*\s*|\n\s*|$)|[\s\S]{1,2000}\s|[\s\S]{1,2000}/gu

/**
 * Cuts a long text into pieces that leave room for as long an answer: models that people run themselves forget the
 * beginning of what is longer, and say nothing.
 */
export const piecesOf = (text: string): string[] => text.match(PIECE) ?? [text]

const ENDS_WITHOUT_BLANK = /[。！？]["”』」]*$/u

/** What belongs between a text and that of the next piece. */
export function jointAfter(text: string, piece: string): string {
  const blank = piece.slice(piece.trimEnd().length)
  if (blank.includes('\n')) return blank
  return ENDS_WITHOUT_BLANK.test(text) ? '' : ' '
}
