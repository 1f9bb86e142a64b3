import { isEnglishWord } from './terms/english-words'

const WORD = /\p{L}+(?:['’-]\p{L}+)*/gu
const OTHER_LETTER = /(?!\p{sc=Latin})\p{L}/u
/** Other languages have an "um" that is no filler and an "i" that is no person. Single letters are words everywhere. */
const AMBIGUOUS = /^(?:um|.)$/i
const LEAST_ENGLISH = 0.7
/** A single one, as in "um tempo", may be a word of both. */
const FEWEST_WORDS = 2

/** The language of a typed text is unknown. This tells English, the only one whose small words are written anew. */
export function guessLanguage(text: string): 'en' | undefined {
  if (OTHER_LETTER.test(text)) return undefined
  const words = (text.match(WORD) ?? []).filter(word => !AMBIGUOUS.test(word))
  if (words.length < FEWEST_WORDS) return undefined
  return words.filter(isEnglishWord).length >= LEAST_ENGLISH * words.length ? 'en' : undefined
}
