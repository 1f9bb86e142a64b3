import { comparableWords } from './comparable-words'
import type { TextChange } from './text-changes'

/** Matches a sentence. The point in "1.5" doesn't end one. */
const SENTENCE = /[\s\S]+?(?:[.!?…]+["”’)]*(?=\s)|[。！？]+["”』」]*|$)/gu

const SYLLABLE = /[\p{sc=Han}\p{sc=Hiragana}\p{sc=Katakana}\p{sc=Hangul}]/gu
/** Sentences with fewer Latin letters may be missing: they can be said in passing, like "let me think". */
const LEAST_LENGTH = 15
const lengthOf = (words: string[]) => words.join('').replace(SYLLABLE, 'syl').length

/**
 * Whether the text still has all sentences, except those that the speaker has taken back. Taking back a
 * sentence removes more words than its own, like "no, forget that", or leaves a word elsewhere, like "no, on
 * Wednesday". So if exactly the words of a sentence are missing, the model has left it out.
 */
export function leavesNoSentenceOut(changes: TextChange[], said: string): boolean {
  if (changes.every(({ gone }) => gone.length === 0)) return true
  const moved = new Set(changes.flatMap(({ came }) => came))
  const sentences = (said.match(SENTENCE) ?? []).map(comparableWords)
  return sentences.every((words, index) => {
    // A sentence may be missing if it says hardly more than its neighbours: people say things twice.
    const beside = [sentences[index - 1], sentences[index + 1]].flatMap(words => words ?? [])
    const own = words.filter(word => !beside.includes(word))
    const mayGo = lengthOf(words) < LEAST_LENGTH || lengthOf(own) < LEAST_LENGTH / 2
    return mayGo || words.some(word => moved.has(word)) || !isAllThatHasGone(words, changes)
  })
}

/**
 * Whether exactly the words of this sentence are missing at some place of the text. They may be spread over
 * several changes: sentences share words, especially Japanese ones, and the comparison can't tell which
 * sentence the remaining words belong to.
 */
function isAllThatHasGone(sentence: string[], changes: TextChange[]): boolean {
  const words = new Set(sentence)
  return changes.some((_, first) => {
    const gone: string[] = []
    for (const change of changes.slice(first, first + sentence.length)) {
      if (change.came.length > 0 || !change.gone.every(word => words.has(word))) return false
      gone.push(...change.gone)
      if (gone.length >= sentence.length) return gone.toSorted().join(' ') === sentence.toSorted().join(' ')
    }
    return false
  })
}
