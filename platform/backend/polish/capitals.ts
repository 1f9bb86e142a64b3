import type { SpeechLanguage } from '#shared/languages'

/** A small letter that doesn't begin a name like iPhone, a file or an address. */
export const LACKING_CAPITAL = String.raw`\p{Ll}(?!\S{0,99}(?:\p{Lu}|@|:\/\/|\.\p{L}{2}))`
/** A point after one of these need not end a sentence, and neither need that of "p.m." or "т. д." */
export const ABBREVIATED = String.raw`(?:\.\s?\p{L}|\.\.|(?<!\p{L})(?:etc|vs|approx|bzw|ca|usw|evtl|inkl|ecc|itd|itp|enz))`
const TEXT_START = new RegExp(`^${LACKING_CAPITAL}`, 'u')
/** The first point in "d. h." and that in "n. Chr." end none. */
const SENTENCE_START = new RegExp(
  String.raw`(?<=(?<!${ABBREVIATED}|(?<!\p{L})\p{Ll})[.!?]\s+)${LACKING_CAPITAL}`,
  'gu',
)

/** In Turkish, I is the capital of another letter. */
export const capitalOf = (letter: string, language?: SpeechLanguage) =>
  language === 'tr' && letter === 'i' ? 'İ' : letter.toUpperCase()

export const startingWithCapital = (text: string, language?: SpeechLanguage) =>
  text.replace(TEXT_START, letter => capitalOf(letter, language))
export const withSentenceCapitals = (text: string, language?: SpeechLanguage) =>
  text.replace(SENTENCE_START, letter => capitalOf(letter, language))
