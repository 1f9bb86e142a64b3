// A page edits a draft of the settings while others change the stored ones: the agent, the dictionary of the
// user's other devices, an import of contacts. Pages merge what was stored into their draft, and the main
// process merges a saved draft into what was stored, by the same rule: what the user changed since `base`
// stays, everything else is as stored.

import { dictionaryTermKey } from '../dictionary/terms'
import { deepEqual } from '../snapshot/deep-equal'
import type { UserDictionary, UserDictionaryEntry, UserSettings } from './schema'

/** Gives the draft itself when nothing in it has to change. */
export function mergeSettings(draft: UserSettings, base: UserSettings, stored: UserSettings): UserSettings {
  const keys = Object.keys(stored) as (keyof UserSettings)[]
  const untouched = keys.filter(key => deepEqual(draft[key], base[key]))
  const merged: UserSettings = {
    ...draft,
    ...Object.fromEntries(untouched.map(key => [key, stored[key]])),
    dictionary: mergeDictionary(draft.dictionary, base.dictionary, stored.dictionary),
  }
  return deepEqual(merged, draft) ? draft : merged
}

/** Merges term by term. The draft keeps its order, so that nothing moves under the user's hands. */
export function mergeDictionary(
  draft: UserDictionary,
  base: UserDictionary,
  stored: UserDictionary,
): UserDictionary {
  if (deepEqual(stored, base)) return draft
  if (deepEqual(draft, base)) return stored
  const [inDraft, inBase, inStored] = [draft, base, stored].map(entriesByTerm) as [Entries, Entries, Entries]
  const kept = draft.flatMap(entry => {
    const term = termKey(entry)
    return deepEqual(entry, inBase.get(term)) ? (inStored.get(term) ?? []) : entry
  })
  const added = stored.filter(entry => !inDraft.has(termKey(entry)) && !inBase.has(termKey(entry)))
  return [...kept, ...added]
}

type Entries = Map<string, UserDictionaryEntry>

function entriesByTerm(dictionary: UserDictionary): Entries {
  return new Map(dictionary.map(entry => [termKey(entry), entry]))
}

const termKey = ({ canonical }: UserDictionaryEntry) => dictionaryTermKey(canonical)
