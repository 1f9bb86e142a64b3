// The order of phrases and groups. A moved item gets a number between those of its neighbours, so that only
// one row changes and has to be sent, not the whole list.
import type { Phrase, PhraseGroup } from '#shared/phrases/records'
import { compareText } from './note-order'

const SORT_ORDER_STEP = 1024
const SORT_ORDER_LIMIT = 1e15
/** If neighbours are no more than twice this apart, no item fits between them, and the list is renumbered. */
const SORT_ORDER_EPSILON = 1e-6

export interface Placed {
  id: string
  sortOrder: number
}

export function inOrderOfGroups(a: PhraseGroup, b: PhraseGroup): number {
  return a.sortOrder - b.sortOrder || compareText(a.createdAt, b.createdAt) || compareText(a.id, b.id)
}

/** Sorts pinned phrases first, then by `sortOrder`. If that is equal, the newest phrase comes first. */
export function inOrderOfPhrases(a: Phrase, b: Phrase): number {
  return (
    Number(b.isPinned) - Number(a.isPinned) ||
    a.sortOrder - b.sortOrder ||
    compareText(b.createdAt, a.createdAt) ||
    compareText(a.id, b.id)
  )
}

export function clampSortOrder(value: number): number {
  if (!Number.isFinite(value)) return 0
  // Adding 0 turns a negative zero into a plain one.
  return Math.min(Math.max(value, -SORT_ORDER_LIMIT), SORT_ORDER_LIMIT) + 0
}

/** `sortOrder` for a new group, which comes last. */
export function newGroupSortOrder(groups: Placed[], nowMs: number): number {
  return clampSortOrder(Math.max(nowMs, ...groups.map(group => group.sortOrder + SORT_ORDER_STEP)))
}

/** `sortOrder` for a new phrase, which comes first among the pinned phrases or among the others. */
export function newPhraseSortOrder(part: Placed[], nowMs: number): number {
  return clampSortOrder(Math.min(-nowMs, ...part.map(phrase => phrase.sortOrder - SORT_ORDER_STEP)))
}

/** `sortOrder` values for several new phrases, which come first in their part of the list, in their order. */
export function newPhraseSortOrders(part: Placed[], nowMs: number, count: number): number[] {
  const lowest = newPhraseSortOrder(part, nowMs)
  return Array.from({ length: count }, (_, index) =>
    clampSortOrder(lowest - (count - 1 - index) * SORT_ORDER_STEP),
  )
}

/** Puts the items into the order of `wantedIds`. Items that it lacks follow in their previous order. */
export function arrange<Item extends Placed>(items: Item[], wantedIds: string[]): Item[] {
  const remaining = new Map(items.map(item => [item.id, item]))
  const wanted = wantedIds.flatMap(id => {
    const item = remaining.get(id)
    remaining.delete(id)
    return item ?? []
  })
  return [...wanted, ...remaining.values()]
}

/** `sortOrder` values to store after a move: the item's own, or all if its neighbours leave no room. */
export function rebalanceSortOrder(items: Placed[], movedId: string): Placed[] {
  const index = items.findIndex(item => item.id === movedId)
  if (index < 0 || items.length < 2) return []
  const sortOrder = placeBetween(items[index - 1]?.sortOrder, items[index + 1]?.sortOrder)
  if (sortOrder !== null && Math.abs(sortOrder) <= SORT_ORDER_LIMIT) {
    return [{ id: movedId, sortOrder: clampSortOrder(sortOrder) }]
  }
  return items.map(({ id }, position) => ({ id, sortOrder: (position + 1) * SORT_ORDER_STEP }))
}

function placeBetween(previous: number | undefined, next: number | undefined): number | null {
  if (previous === undefined) return next! - SORT_ORDER_STEP
  if (next === undefined) return previous + SORT_ORDER_STEP
  const middle = (previous + next) / 2
  return next - previous > 2 * SORT_ORDER_EPSILON && previous < middle && middle < next ? middle : null
}
