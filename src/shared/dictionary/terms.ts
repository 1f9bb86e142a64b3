import type { UserDictionaryEntry } from '../settings/schema'

/** Maximum length of a dictionary term, in UTF-16 code units. */
export const MAX_DICTIONARY_TERM_CHARS = 32

/** Returns the trimmed term, or `null` when the value can't be a term. */
export function validateDictionaryTerm(value: unknown): string | null {
  // biome-ignore lint/suspicious/noControlCharactersInRegex: terms must not contain control characters.
  if (typeof value !== 'string' || /=>|[\x00-\x1f\x7f]/.test(value)) return null
  const term = value.trim()
  return term && term.length <= MAX_DICTIONARY_TERM_CHARS ? term : null
}

/**
 * Returns the term of an entry that an older version stored as "term" or "alias=>term", with arrows of any
 * width.
 */
export function termOfLegacyText(text: string): string {
  return text
    .replace(/[=＝][>＞]/g, '=>')
    .replace(/^.*?=>/s, '')
    .trim()
}

/** Returns the key that identifies a term in the dictionary. It is the same in upper and lower case. */
export function dictionaryTermKey(term: string): string {
  return term.trim().toLocaleLowerCase()
}

export interface DictionarySyncTerms {
  entries: string[]
  /** Number of enabled terms that can't be synchronised. */
  dropped: number
}

/** Returns the terms to synchronise: only enabled ones, each once and in its first spelling. */
export function dictionaryTermsForSync(
  dictionary: readonly (string | Pick<UserDictionaryEntry, 'canonical' | 'enabled'>)[],
): DictionarySyncTerms {
  const distinct = new Map<string, string>()
  for (const item of dictionary) {
    if (typeof item !== 'string' && !item.enabled) continue
    const term = typeof item === 'string' ? termOfLegacyText(item) : item.canonical.trim()
    const key = term.toLowerCase()
    if (term && !distinct.has(key)) distinct.set(key, term)
  }
  const entries = [...distinct.values()].filter(term => !/=>|[\r\n]/.test(term))
  return { entries, dropped: distinct.size - entries.length }
}
