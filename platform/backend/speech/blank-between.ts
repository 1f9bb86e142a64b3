/** Chinese and Japanese have no blanks between sentences. */
const JOINED_AT_END = /(?:\s|[\p{sc=Han}\p{sc=Hiragana}\p{sc=Katakana}。，！？、]|^)$/u
const JOINED_AT_START = /^(?:[\p{sc=Han}\p{sc=Hiragana}\p{sc=Katakana}]|$)/u

/** What belongs between two pieces of a spoken text. */
export const blankBetween = (text: string, next: string) =>
  JOINED_AT_END.test(text) || JOINED_AT_START.test(next) ? '' : ' '
