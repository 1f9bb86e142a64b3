const WORD = /[\p{sc=Han}\p{sc=Hiragana}\p{sc=Katakana}]|[\p{L}\p{M}\p{N}']+/gu

/** As they compare, with their places. */
export const wordsOf = (text: string) =>
  [...text.matchAll(WORD)].map(({ 0: word, index }) => ({
    text: word.toLowerCase(),
    start: index,
    end: index + word.length,
  }))

/**
 * At the end of a piece that breaks off, a model likes to say the last words again and again. Leaves them once where they
 * stand there more than `allowed` times.
 */
export function withoutStammer(text: string, allowed: number): string {
  const words = wordsOf(text)
  for (let length = 1; length * allowed < words.length; length++) {
    const kept =
      words.length -
      repeatedAtEnd(
        words.map(({ text }) => text),
        length,
      )
    if (words.length - kept >= length * allowed) return text.slice(0, words[kept - 1]!.end)
  }
  return text
}

/** How many of the last words say the same as those `length` words before them. The very last one may be cut off. */
function repeatedAtEnd(words: string[], length: number): number {
  let count = 0
  for (let at = words.length - 1; at >= length; at--) {
    const before = words[at - length]!
    if (count === 0 ? !before.startsWith(words[at]!) : before !== words[at]) break
    count++
  }
  return count
}
