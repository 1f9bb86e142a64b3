import { comparableWords } from './comparable-words'
import type { TextChange } from './text-changes'

/** The point in 1.5 ends none. */
const SENTENCE = /[\s\S]+?(?:[.!?…]+["”’)]*(?=\s)|[。！？]+["”』」]*|$)/gu

const SYLLABLE = /[\p{sc=Han}\p{sc=Hiragana}\p{sc=Katakana}\p{sc=Hangul}]/gu
/** In Latin letters. Less may be said in passing, like "let me think". */
const LEAST_LENGTH = 15
const lengthOf = (words: string[]) => words.join('').replace(SYLLABLE, 'syl').length

/**
 * Whether the text lacks a sentence that its speaker hasn't taken back. What takes one back goes with it, like "no, forget
 * that", or leaves a word elsewhere, like "no, on Wednesday". So a sentence was left out if it is all that has gone.
 */
export function leavesNoSentenceOut(changes: TextChange[], said: string): boolean {
  if (changes.every(({ gone }) => gone.length === 0)) return true
  const moved = new Set(changes.flatMap(({ came }) => came))
  const sentences = (said.match(SENTENCE) ?? []).map(comparableWords)
  return sentences.every((words, index) => {
    // People say things twice.
    const beside = [sentences[index - 1], sentences[index + 1]].flatMap(words => words ?? [])
    const own = words.filter(word => !beside.includes(word))
    const mayGo = lengthOf(words) < LEAST_LENGTH || lengthOf(own) < LEAST_LENGTH / 2
    return mayGo || words.some(word => moved.has(word)) || !isAllThatHasGone(words, changes)
  })
}

/**
 * Whether a place lacks these words and no others. They can have gone in several steps: sentences share words, most of all
 * Japanese ones, and a comparison can't tell whose have stayed.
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
