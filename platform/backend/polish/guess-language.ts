import { isEnglishWord } from './terms/english-words'

const WORD = /\p{L}+(?:['’-]\p{L}+)*/gu
const OTHER_LETTER = /(?!\p{sc=Latin})\p{L}/u
/**
 * Matches words that say nothing about the language: "um", which is a word in other languages, and all single
 * letters, such as "i".
 */
const AMBIGUOUS = /^(?:um|.)$/i
const LEAST_ENGLISH = 0.7
/**
 * A text with fewer words isn't taken for English: a single word, like "tempo", may belong to several
 * languages.
 */
const FEWEST_WORDS = 2
/** Matches the words beside "um". If one isn't English, "um" may be a word, as in the German "Treffen um zehn". */
const BESIDE_UM = /(?<!\p{L})\p{L}+(?= um )|(?<=\bum )[\p{L}\p{N}]+/giu

/**
 * Recognises typed English, in which words such as "i" and "um" are corrected. Other languages aren't told
 * apart.
 */
export function guessLanguage(text: string): 'en' | undefined {
  if (OTHER_LETTER.test(text)) return undefined
  const words = (text.match(WORD) ?? []).filter(word => !AMBIGUOUS.test(word))
  if (words.length < FEWEST_WORDS) return undefined
  const isEnglish = words.filter(isEnglishWord).length >= LEAST_ENGLISH * words.length
  return isEnglish && (text.match(BESIDE_UM) ?? []).every(isEnglishWord) ? 'en' : undefined
}
