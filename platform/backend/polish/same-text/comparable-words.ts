import { withFigures } from './spoken-numbers'

/**
 * Matches a word or a number. Chinese and Japanese have no blanks, so each of their characters counts as a
 * word.
 */
const WORD =
  /[\p{sc=Han}\p{sc=Hiragana}\p{sc=Katakana}]|(?:(?![\p{sc=Han}\p{sc=Hiragana}\p{sc=Katakana}])\p{L})+|\d+(?:\.\d+)?/gu
const SHORTENED_NOT =
  /(?<=\b(?:ca|wo|do|does|did|is|was|were|are|have|has|had|could|should|would|must|need|ai))n['’]?t\b|(?<=\bcan)not\b|ません|なかった|ない/g
/** Matches the separator between thousands, so that 4,500 and 4 500 are read as one number. */
const WITHIN_NUMBER = /(?<=\d)[.,'’ \u00a0\u202f](?=\d{3}(?!\d))/g
const DECIMAL_COMMA = /(?<=\d),(?=\d)/g
const FULL_HOUR = /(?<=\d):00(?!\d)/g
const HALF = /½|(?<![\d/])1\/2(?![\d/])/g
const QUARTER = /¼|(?<![\d/])1\/4(?![\d/])/g
/** The digits of Arabic, Persian, Hindi, Bengali and Thai, and the wide ones of Chinese texts, ten each. */
const DIGITS = '٠١٢٣٤٥٦٧٨٩۰۱۲۳۴۵۶۷۸۹०१२३४५६७८९০১২৩৪৫৬৭৮৯๐๑๒๓๔๕๖๗๘๙０１２３４５６７８９'
const OTHER_DIGIT = new RegExp(`[${DIGITS}]`, 'g')

const FILLER = /^(?:um+|uh+|hm+|eh+|[ae]hm+|euh|[嗯呃])$/
/** Matches common Polish words, to recognise texts in which "no" is a filler and not a negation. */
const POLISH = /\b(?:sie|ze|jest|nie)\b/

/**
 * Splits a text into words, so that two texts can be compared by what they say. Removes punctuation, accents
 * and fillers, makes "not" a separate word and writes numbers in digits.
 */
export function comparableWords(text: string): string[] {
  const letters = text.toLowerCase().normalize('NFD').replace(/\p{M}/gu, '').normalize('NFC')
  const plain = letters.replace(OTHER_DIGIT, digit => String(DIGITS.indexOf(digit) % 10))
  const whole = plain.replace(FULL_HOUR, '').replace(HALF, ' half ').replace(QUARTER, ' quarter ')
  const written = whole
    // Removes the Chinese word for percent: its 百 would count as a hundred.
    .replaceAll('百分之', '')
    .replace(WITHIN_NUMBER, '')
    .replace(DECIMAL_COMMA, '.')
  const words = written.replace(SHORTENED_NOT, ' not ').match(WORD) ?? []
  const isPolish = POLISH.test(plain)
  return withFigures(words.filter(word => !FILLER.test(word) && !(isPolish && word === 'no')))
}
