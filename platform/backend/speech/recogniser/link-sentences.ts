import { wordsOf } from './stammer'

const SENTENCE_END = /[.?!…。？！]/
/** Less than this is no reading of a sentence's end and the next one's beginning. */
const FEWEST_WORDS = 5

/**
 * A model ends whatever it hears with a full stop, also half a sentence, and begins the next with a capital. This writes
 * both as they stand where it has heard the end of one together with the beginning of the other.
 */
export function linkSentences(sentence: string, next: string, heardTogether: string): [string, string] {
  const last = wordsOf(sentence).at(-1)
  const first = wordsOf(next)[0]
  if (!last || !first) return [sentence, next]
  const cut = cutBetween(last.text, first.text, heardTogether)
  if (cut) {
    if (SENTENCE_END.test(cut.signs)) return [sentence, next]
    return [sentence.slice(0, last.end) + cut.signs, cut.next + next.slice(first.end)]
  }
  // Words at a pause are easily misheard, but no sentence has ended where there is no full stop at all.
  const isEnough = wordsOf(heardTogether).length >= FEWEST_WORDS
  if (!isEnough || SENTENCE_END.test(heardTogether.replace(/[^\p{L}\p{N}]+$/u, ''))) return [sentence, next]
  const heard = wordsOf(heardTogether).findLast(({ text, start }) => text === first.text && start > 0)
  const word = heard
    ? heardTogether.slice(heard.start, heard.end)
    : withinSentence(next.slice(first.start, first.end))
  return [sentence.slice(0, last.end), word + next.slice(first.end)]
}

/** What stands between two words that follow each other, and how the second is written there. */
function cutBetween(last: string, first: string, text: string): { signs: string; next: string } | null {
  const words = wordsOf(text)
  const at = words.findLastIndex((word, index) => word.text === first && words[index - 1]?.text === last)
  if (at < 1) return null
  const { start, end } = words[at]!
  return { signs: text.slice(words[at - 1]!.end, start).trimEnd(), next: text.slice(start, end) }
}

/** Keeps "I" and "USB"; a name can't be told from other words here. */
const withinSentence = (word: string) => (/^(?:I\b|.+\p{Lu})/u.test(word) ? word : word.toLowerCase())
