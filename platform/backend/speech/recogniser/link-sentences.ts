import { wordsOf } from './stammer'

const SENTENCE_END = /[.?!…。？！]/

/**
 * A model ends whatever it hears with a full stop, also half a sentence, and begins the next with a capital. This writes
 * both as they stand where it has heard the end of one together with the beginning of the other.
 */
export function linkSentences(sentence: string, next: string, heardTogether: string): [string, string] {
  const last = wordsOf(sentence).at(-1)
  const first = wordsOf(next)[0]
  const words = wordsOf(heardTogether)
  const at = words.findLastIndex(
    ({ text }, index) => text === first?.text && words[index - 1]?.text === last?.text,
  )
  if (at < 1) return [sentence, next]
  const between = heardTogether.slice(words[at - 1]!.end, words[at]!.start)
  if (SENTENCE_END.test(between)) return [sentence, next]
  const begins = heardTogether.slice(words[at]!.start, words[at]!.end)
  return [sentence.slice(0, last!.end) + between.trimEnd(), begins + next.slice(first!.end)]
}
