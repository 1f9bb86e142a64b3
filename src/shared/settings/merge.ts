// While a page edits a draft of the settings, the stored settings can change, too: by the agent, by the
// dictionary of the user's other devices, or by an import of contacts. What the user changed since `base` is
// kept, everything else is taken from the stored settings. Pages merge newly stored settings into their draft
// this way, and the main process merges a saved draft into the stored settings.

import { dictionaryTermKey } from '../dictionary/terms'
import { deepEqual } from '../snapshot/deep-equal'
import type { UserDictionary, UserDictionaryEntry, UserSettings } from './schema'

/** Returns `draft` itself when the merge changes nothing in it. */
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

/**
 * Merges the dictionaries by term. Terms keep their order in the draft: nothing moves while the user edits.
 */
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
