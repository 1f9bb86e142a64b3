/** Chinese and Japanese have no blanks: each of their signs counts as a word. */
const WORDS = /[\p{sc=Han}\p{sc=Hiragana}\p{sc=Katakana}]|[\p{L}\p{N}]+/gu

/**
 * Whether this can be the text that was said, put in order. A model that took the text for a question to itself answers
 * with other words, and with more or fewer of them.
 */
export function isSameText(text: string, said: string): boolean {
  const before = text.toLowerCase().match(WORDS) ?? []
  const after = said.toLowerCase().match(WORDS) ?? []
  const most = 3 + after.length / 2
  return missingIn(after, before) < most && missingIn(before, after) < most
}

function missingIn(words: string[], others: string[]): number {
  const known = new Set(others)
  return words.filter(word => !known.has(word)).length
}
