const WORD =
  /[\p{sc=Han}\p{sc=Hiragana}\p{sc=Katakana}]|(?:(?![\p{sc=Han}\p{sc=Hiragana}\p{sc=Katakana}])[\p{L}\p{M}\p{N}'])+/gu

/** The words of a text in small letters, so that they can be compared, with their positions. */
export const wordsOf = (text: string) =>
  [...text.matchAll(WORD)].map(({ 0: word, index }) => ({
    text: word.toLowerCase(),
    start: index,
    end: index + word.length,
  }))

/**
 * Removes repetitions at the end of a recognised text. Where the sound breaks off, speech models tend to
 * repeat the last words again and again. Words that occur there more than `allowed` times in a row are kept
 * once.
 */
export function withoutRepeatedEnd(text: string, allowed: number): string {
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

/**
 * Counts the words at the end that are the same as the words `length` positions before them. The last word
 * may be cut off.
 */
function repeatedAtEnd(words: string[], length: number): number {
  let count = 0
  for (let at = words.length - 1; at >= length; at--) {
    const before = words[at - length]!
    if (count === 0 ? !before.startsWith(words[at]!) : before !== words[at]) break
    count++
  }
  return count
}
