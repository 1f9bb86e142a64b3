/** Matches a text after which no blank is needed: Chinese and Japanese have none between sentences. */
const JOINED_AT_END = /(?:\s|[\p{sc=Han}\p{sc=Hiragana}\p{sc=Katakana}。，！？、]|^)$/u
const JOINED_AT_START = /^(?:[\p{sc=Han}\p{sc=Hiragana}\p{sc=Katakana}]|$)/u

/** The blank between two pieces of a spoken text, or nothing where none is needed. */
export const blankBetween = (text: string, next: string) =>
  JOINED_AT_END.test(text) || JOINED_AT_START.test(next) ? '' : ' '
