import { wordsOf } from './stammer'

const SENTENCE_END = /[.?!…。？！]/

/**
 * A model ends whatever it hears with a full stop, also half a sentence, and begins the next with a capital. This writes
 * both as they stand where it has heard the end of one together with the beginning of the other.
 */
export function linkSentences(sentence: string, next: string, heardTogether: string): [string, string] {
  const last = wordsOf(sentence).at(-1)
  const first = wordsOf(next)[0]
  if (!last || !first || !heardTogether) return [sentence, next]
  const words = wordsOf(heardTogether)
  const at = words.findLastIndex(
    ({ text }, index) => text === first.text && words[index - 1]?.text === last.text,
  )
  const before = words[at - 1]
  // Words at a cut are easily misheard. Then all of it tells.
  const between = before ? heardTogether.slice(before.end, words[at]!.start) : withoutEnd(heardTogether)
  if (SENTENCE_END.test(between)) return [sentence, next]
  const word = next.slice(first.start, first.end)
  const begins = before ? heardTogether.slice(words[at]!.start, words[at]!.end) : withinSentence(word)
  return [sentence.slice(0, last.end) + (before ? between.trimEnd() : ''), begins + next.slice(first.end)]
}

const withoutEnd = (text: string) => text.replace(/[^\p{L}\p{N}]+$/u, '')
const withinSentence = (word: string) => (/^(?:I\b|.+\p{Lu})/u.test(word) ? word : word.toLowerCase())
