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
  const gaps = changes.filter(({ gone, came }) => came.length === 0 && lengthOf(gone) >= LEAST_LENGTH)
  if (gaps.length === 0) return true
  const moved = new Set(changes.flatMap(({ came }) => came))
  const sentences = (said.match(SENTENCE) ?? []).map(comparableWords)
  return gaps.every(({ gone }) => {
    const index = sentences.findIndex(words => hasSameWords(words, gone))
    // People say things twice.
    const beside = [sentences[index - 1], sentences[index + 1]].flatMap(words => words ?? [])
    const lost = gone.filter(word => !beside.includes(word))
    return index < 0 || gone.some(word => moved.has(word)) || lengthOf(lost) < LEAST_LENGTH / 2
  })
}

/** In any order: between "We need milk" and "We go", a comparison can't tell which "we" has gone. */
const hasSameWords = (words: string[], others: string[]) =>
  words.length === others.length && words.toSorted().join(' ') === others.toSorted().join(' ')
