// Merges the terms of this computer with those of the account.
import { newDictionaryEntry } from '#shared/dictionary/import'
import { dictionaryTermKey } from '#shared/dictionary/terms'
import type { UserDictionary } from '#shared/settings/schema'

/**
 * Merges two lists of terms: applies what was added, deleted or respelled on either side since `base`. A
 * deletion wins over a new spelling. Of two new spellings the local one wins, but the remote one if both
 * sides have added the term.
 */
export function mergeTermsThreeWay(base: string[], remote: string[], local: string[]): string[] {
  const [inBase, inLocal] = [base, local].map(termsByKey) as [Terms, Terms]
  const merged: Terms = new Map()
  for (const [key, term] of termsByKey(remote)) {
    const here = inLocal.get(key)
    const isUntouchedHere = here === inBase.get(key) || !inBase.has(key)
    if (isUntouchedHere) merged.set(key, term)
    else if (here !== undefined) merged.set(key, here)
  }
  for (const [key, term] of inLocal) {
    if (!inBase.has(key) && !merged.has(key)) merged.set(key, term)
  }
  return [...merged.values()]
}

/** Terms by their keys, which ignore the difference between capitals and small letters. */
export type Terms = Map<string, string>

export function termsByKey(terms: string[]): Terms {
  return new Map(terms.map(term => [dictionaryTermKey(term), term]))
}

/**
 * Takes over the terms of the account: adds new ones and removes enabled ones that the account lacks.
 * Disabled terms that the account lacks stay, because it never gets them. The order stays, too, so that no
 * term moves while the user is about to click it.
 */
export function mergeDictionaryEntries(
  dictionary: UserDictionary,
  terms: string[],
  now = new Date().toISOString(),
): UserDictionary {
  const wanted = termsByKey(terms)
  const missing = new Map(wanted)
  const kept = dictionary.flatMap(entry => {
    const key = dictionaryTermKey(entry.canonical)
    const term = wanted.get(key)
    if (term === undefined) return entry.enabled ? [] : entry
    if (!missing.delete(key)) return []
    const isAsWanted = entry.enabled && entry.canonical === term && entry.alias === null
    return isAsWanted ? entry : { ...entry, alias: null, canonical: term, enabled: true, updatedAt: now }
  })
  return [...kept, ...[...missing.values()].map(term => newDictionaryEntry(term, now))]
}
