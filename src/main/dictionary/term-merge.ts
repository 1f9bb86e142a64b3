// How the terms of this computer and those of the account become one list.
import { newDictionaryEntry } from '#shared/dictionary/import'
import { dictionaryTermKey } from '#shared/dictionary/terms'
import type { UserDictionary } from '#shared/settings/schema'

/**
 * What was added, deleted or spelled anew on either side since `base` is so in the result. Where nothing tells who
 * came last, the remote spelling stays.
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

/** By their keys. */
export type Terms = Map<string, string>

export function termsByKey(terms: string[]): Terms {
  return new Map(terms.map(term => [dictionaryTermKey(term), term]))
}

/**
 * The dictionary with exactly these terms enabled. The account knows nothing of disabled ones: they stay as they
 * are. So does the order, lest a term jumps away from under the user's hands.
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
