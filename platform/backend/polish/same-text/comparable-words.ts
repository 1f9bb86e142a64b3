import { withFigures } from './spoken-numbers'

/** Chinese and Japanese have no blanks: each of their signs counts as a word. */
const WORD =
  /[\p{sc=Han}\p{sc=Hiragana}\p{sc=Katakana}]|(?:(?![\p{sc=Han}\p{sc=Hiragana}\p{sc=Katakana}])\p{L})+|\d+(?:\.\d+)?/gu
const SHORTENED_NOT =
  /(?<=\b(?:ca|wo|do|does|did|is|was|were|are|have|has|had|could|should|would|must|need|ai))n['’]?t\b|(?<=\bcan)not\b|ません|なかった|ない/g
/** 4,500 is one number, and so is 4 500. */
const WITHIN_NUMBER = /(?<=\d)[.,'’ \u00a0\u202f](?=\d{3}(?!\d))/g
const DECIMAL_COMMA = /(?<=\d),(?=\d)/g
const FULL_HOUR = /(?<=\d):00(?!\d)/g
const HALF = /½|(?<![\d/])1\/2(?![\d/])/g
const QUARTER = /¼|(?<![\d/])1\/4(?![\d/])/g
/** Of Arabic, Persian, Hindi, Bengali and Thai, and those as wide as a Chinese sign. */
const DIGITS = '٠١٢٣٤٥٦٧٨٩۰۱۲۳۴۵۶۷۸۹०१२३४५६७८९০১২৩৪৫৬৭৮৯๐๑๒๓๔๕๖๗๘๙０１２３４５６７８９'
const OTHER_DIGIT = new RegExp(`[${DIGITS}]`, 'g')

const FILLER = /^(?:um+|uh+|hm+|eh+|[ae]hm+|euh|[嗯呃])$/
/** In Polish, "no" is a filler. */
const POLISH = /\b(?:sie|ze|jest|nie)\b/

/**
 * As two texts can be compared that say the same: without signs, accents and fillers, with "not" as a word and numbers in
 * figures.
 */
export function comparableWords(text: string): string[] {
  const letters = text.toLowerCase().normalize('NFD').replace(/\p{M}/gu, '').normalize('NFC')
  const plain = letters.replace(OTHER_DIGIT, digit => String(DIGITS.indexOf(digit) % 10))
  const whole = plain.replace(FULL_HOUR, '').replace(HALF, ' half ').replace(QUARTER, ' quarter ')
  const written = whole.replace(WITHIN_NUMBER, '').replace(DECIMAL_COMMA, '.')
  const words = written.replace(SHORTENED_NOT, ' not ').match(WORD) ?? []
  const isPolish = POLISH.test(plain)
  return withFigures(words.filter(word => !FILLER.test(word) && !(isPolish && word === 'no')))
}
