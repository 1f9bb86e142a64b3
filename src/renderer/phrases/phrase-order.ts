import { arrayMove } from '@dnd-kit/sortable'
import type { Phrase } from '#shared/phrases/records'

interface ReorderedPhrases {
  phrases: Phrase[]
  /** Ids of all pinned phrases, or of all others: pinned phrases have an order of their own. */
  orderedIds: string[]
}

/** Moves a phrase to the place of another one. `null` when only one of them is pinned, or one is gone. */
export function movePhrase(phrases: Phrase[], id: string, targetId: string): ReorderedPhrases | null {
  const moved = phrases.find(phrase => phrase.id === id)
  const target = phrases.find(phrase => phrase.id === targetId)
  if (!moved || !target || moved.isPinned !== target.isPinned) return null
  const equals = phrases.filter(({ isPinned }) => isPinned === moved.isPinned)
  const ordered = arrayMove(equals, equals.indexOf(moved), equals.indexOf(target))
  const next = ordered.values()
  return {
    phrases: phrases.map(phrase => (phrase.isPinned === moved.isPinned ? next.next().value! : phrase)),
    orderedIds: ordered.map(phrase => phrase.id),
  }
}

/** Returns the position of a phrase among the pinned phrases or, if it isn't pinned, among the others. */
export function placeOf(phrase: Phrase, phrases: Phrase[]): number {
  return phrases
    .filter(({ isPinned }) => isPinned === phrase.isPinned)
    .findIndex(({ id }) => id === phrase.id)
}
