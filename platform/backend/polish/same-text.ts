/** Chinese and Japanese have no blanks: each of their signs counts as a word. */
const WORD = /[\p{sc=Han}\p{sc=Hiragana}\p{sc=Katakana}]|[\p{L}\p{N}]+/gu

const ADDRESS = /https?:\/\/[^\s()<>\]"]*[^\s()<>\]".,;:!?]/g

const QUESTION = /[?？]/

const STRETCH = 20

/**
 * Whether this can be the text that was said, put in order. A model that takes it for a question to itself answers with
 * other words. One that can't take in a long text leaves out a stretch of it, and words that came only there are gone.
 */
export function isSameText(text: string, said: string): boolean {
  const before = wordsOf(said)
  const after = new Set(wordsOf(text))
  if (!(said.match(ADDRESS) ?? []).every(address => text.includes(address))) return false
  // An answer may well use the words of its question.
  if (QUESTION.test(said) && !QUESTION.test(text)) return false
  if (!addsLittle(text, said) || missingIn(after, before) >= 3 + before.length / 2) return false
  const counts = new Map<string, number>()
  for (const word of before) counts.set(word, (counts.get(word) ?? 0) + 1)
  const rare = before.filter(word => counts.get(word) === 1)
  for (let start = 0; start + STRETCH <= rare.length; start += STRETCH) {
    if (missingIn(after, rare.slice(start, start + STRETCH)) > STRETCH * 0.7) return false
  }
  return true
}

/** Whether most of its words come from what was said. */
export function addsLittle(text: string, said: string): boolean {
  const before = wordsOf(said)
  return missingIn(new Set(before), wordsOf(text)) < 1 + before.length / 2
}

const wordsOf = (text: string): string[] => text.toLowerCase().match(WORD) ?? []

const missingIn = (known: Set<string>, wanted: string[]) => wanted.filter(word => !known.has(word)).length
