/*
 * Decides which phrases the list shows and how many belong to each filter. A phrase must pass the
 * filter and, if there is a search, match it too; the counts ignore the search. Both functions
 * check a phrase's group against the groups of the same snapshot, so a deleted group leaves its
 * phrases ungrouped rather than hidden.
 */
import type { Phrase, PhraseGroup, PhrasesSnapshot } from '#shared/phrases/records'
import { type DefaultCodes, resolveInputCode } from './codes/input-codes'

export type PhraseFilter = { kind: 'all' | 'pinned' | 'ungrouped' } | { kind: 'group'; groupId: string }

export const groupIdOf = (filter: PhraseFilter) => (filter.kind === 'group' ? filter.groupId : null)

export function isSameFilter(first: PhraseFilter, second: PhraseFilter): boolean {
  return first.kind === second.kind && groupIdOf(first) === groupIdOf(second)
}

type Phrases = Pick<PhrasesSnapshot, 'groups' | 'phrases'>

/** Returns the phrases that pass the filter and match the search by their text, group or input code. */
export function filterPhrases(
  { groups, phrases }: Phrases,
  filter: PhraseFilter,
  search: string,
  defaultCodes: DefaultCodes,
): Phrase[] {
  const groupNames = new Map(groups.map(({ id, name }) => [id, name.toLowerCase()]))
  const query = search.trim().toLowerCase()

  const isShown = ({ isPinned, groupId }: Phrase) => {
    if (filter.kind === 'pinned') return isPinned
    if (filter.kind === 'ungrouped') return !groupNames.has(groupId ?? '')
    return filter.kind === 'all' || groupId === groupIdOf(filter)
  }
  const isFound = (phrase: Phrase) =>
    phrase.text.toLowerCase().includes(query) ||
    groupNames.get(phrase.groupId ?? '')?.includes(query) ||
    resolveInputCode(phrase, defaultCodes).code?.toLowerCase().includes(query)

  return phrases.filter(phrase => isShown(phrase) && (!query || isFound(phrase)))
}

export interface PhraseCounts {
  all: number
  pinned: number
  /** Number of phrases without a group, including those whose group no longer exists. */
  ungrouped: number
  ofGroup: ReadonlyMap<PhraseGroup['id'], number>
}

export function countPhrases({ groups, phrases }: Phrases): PhraseCounts {
  // Starts each group at 0, so empty groups are in the result and a missing entry means an unknown
  // group.
  const ofGroup = new Map(groups.map(({ id }) => [id, 0]))
  let [pinned, ungrouped] = [0, 0]
  for (const { isPinned, groupId } of phrases) {
    // Pinned phrases are counted again below by group: a pinned phrase in 'Work' adds 1 to
    // `pinned` and 1 to 'Work'.
    if (isPinned) pinned++
    const count = ofGroup.get(groupId ?? '')
    if (count === undefined) ungrouped++
    else ofGroup.set(groupId!, count + 1)
  }
  return { all: phrases.length, pinned, ungrouped, ofGroup }
}
