/** A small letter that doesn't begin a name like iPhone, a file or an address. */
export const LACKING_CAPITAL = String.raw`\p{Ll}(?!\S{0,99}(?:\p{Lu}|@|:\/\/|\.\p{L}{2}))`
/** A point after one of these need not end a sentence, and neither need that of "p.m." or "т. д." */
export const ABBREVIATED = String.raw`(?:\.\s?\p{L}|\.\.|(?<!\p{L})(?:etc|vs|approx|bzw|ca|usw|evtl|inkl|ecc|itd|itp|enz))`
const TEXT_START = new RegExp(`^${LACKING_CAPITAL}`, 'u')
const SENTENCE_START = new RegExp(String.raw`(?<=(?<!${ABBREVIATED})[.!?]\s+)${LACKING_CAPITAL}`, 'gu')

const toUpperCase = (letter: string) => letter.toUpperCase()

export const startingWithCapital = (text: string) => text.replace(TEXT_START, toUpperCase)
export const withSentenceCapitals = (text: string) => text.replace(SENTENCE_START, toUpperCase)
