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
/**
 * Matches a line with "i" or "um", which may be words of another language. "um," is taken for an English filler.
 */
const AMBIGUOUS_LINE = /^.*\b(?:(?<!-)i|[Uu]m(?!,))\b.*$/gm

/**
 * Recognises typed English, in which words such as "i" and "um" are corrected. Other languages aren't told
 * apart. A text with a line like "Wir kommen um zehn" isn't taken for English, or it would lose its "um".
 */
export function guessLanguage(text: string): 'en' | undefined {
  if (OTHER_LETTER.test(text)) return undefined
  const words = (text.match(WORD) ?? []).filter(word => !AMBIGUOUS.test(word))
  if (words.length < FEWEST_WORDS) return undefined
  if (words.filter(isEnglishWord).length < LEAST_ENGLISH * words.length) return undefined
  return text.match(AMBIGUOUS_LINE)?.some(isForeign) ? undefined : 'en'
}

/** Whether none of the words in a line is English. Names and abbreviations don't count. */
function isForeign(line: string): boolean {
  const words = (line.match(WORD) ?? []).filter(word => /^\p{Ll}{2}/u.test(word) && word !== 'um')
  return words.length > 0 && !words.some(isEnglishWord)
}
