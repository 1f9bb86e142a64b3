import { wordsOf } from './stammer'

/** With fewer, a model can't tell whether they belong to the sentence before. */
const TELLING_WORDS = 3
/** A model that hears more may understand a word or two in another way. */
const CHANGES = [0, 1, -1, 2, -2]
const SENTENCE_END = /[.?!…。？！]/

/**
 * A model ends whatever it hears with a full stop, also half a sentence. Once it has heard more, this is what follows the
 * sentence, or null while the sentence goes on or nobody can tell.
 */
export function behindSentence(sentence: string, heardMore: string): string | null {
  const said = wordsOf(sentence)
  const words = wordsOf(heardMore)
  const last = CHANGES.map(change => said.length - 1 + change).find(
    at => words[at]?.text === said.at(-1)?.text,
  )
  const next = last === undefined ? undefined : words[last + 1]
  if (!next || words.length - last! <= TELLING_WORDS) return null
  const between = heardMore.slice(words[last!]!.end, next.start)
  return SENTENCE_END.test(between) ? heardMore.slice(next.start) : null
}
