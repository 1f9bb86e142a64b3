// Encodes snapshots for pages. A snapshot is sent whole, but of its long lists only the changes.

import type { PhrasesSnapshot } from '../phrases/records'
import { changeOfLongText } from '../text/text-change'
import { deepEqual } from './deep-equal'
import type { AppSnapshot, CapsuleWindowSnapshot } from './records'
import type { SnapshotEnvelope, SnapshotListChange, SnapshotTransportItem } from './schema'

export type { SnapshotEnvelope } from './schema'
export type Snapshot = AppSnapshot | CapsuleWindowSnapshot | PhrasesSnapshot
export type SnapshotRevisionStamp = { __nuvSnapshotRevision: number }

export const SNAPSHOT_DATASET_KEYS = [
  'notes',
  'history',
  'folders',
  'deletedNotes',
  'deletedHistory',
  'phrases',
  'groups',
] as const
export type SnapshotListName = (typeof SNAPSHOT_DATASET_KEYS)[number]
export type SnapshotLists = Partial<Record<SnapshotListName, SnapshotTransportItem[]>>

export function snapshotItemKey(item: SnapshotTransportItem): string {
  return 'sessionId' in item ? item.sessionId : item.id
}

// One count for all snapshots of the process, so that a newer one always has the higher revision.
let latestRevision = 0

/** Writes the next revision into the given snapshot object itself. */
export function stampSnapshotRevision<S extends Snapshot>(snapshot: S): S & SnapshotRevisionStamp {
  latestRevision += 1
  return Object.assign(snapshot, { __nuvSnapshotRevision: latestRevision })
}

/**
 * An envelope stops adding new items of a list after this many characters. `unasked` is the default, `asked`
 * is for answers to a page that requests the snapshot. The page requests the remaining items later, so that
 * thousands of texts hold up neither the main process nor the user's next action.
 */
export const PORTION = { unasked: 10_000, asked: 100_000 }
/** Number of envelopes whose lists are remembered. A page that has missed that many gets its lists anew. */
const REMEMBERED_REVISIONS = 20

export interface EncodeOptions {
  /** Revision of the page's snapshot, 0 for none. By default the revision that was encoded last. */
  held?: number
  portion?: number
}

/**
 * Encodes the snapshots for one page and channel. To find changes later, it keeps the lists without copying
 * them: a snapshot and its lists must never change after they were encoded.
 */
export class SnapshotEnvelopeEncoder {
  /** The lists of the snapshots that were sent last, by revision. */
  private readonly sent = new Map<number, SnapshotLists>()
  /** An envelope without changes, for a snapshot that isn't newer than the last one sent. */
  private unchangedEnvelope: SnapshotEnvelope | null = null

  encode(
    snapshot: Snapshot & Partial<SnapshotRevisionStamp>,
    { held = this.unchangedEnvelope?.revision ?? 0, portion = PORTION.unasked }: EncodeOptions = {},
  ): SnapshotEnvelope {
    const revision = snapshot.__nuvSnapshotRevision ?? stampSnapshotRevision(snapshot).__nuvSnapshotRevision
    if (this.unchangedEnvelope && revision <= this.unchangedEnvelope.revision) return this.unchangedEnvelope

    const base = this.sent.get(held)
    const { lists, datasets, incomplete } = encodeLists(base ?? {}, snapshot, portion)
    const envelope = {
      __nuvSnapshot: 1,
      revision,
      baseRevision: base ? held : null,
      state: stateOf(snapshot),
      datasets,
      ...(incomplete.length > 0 && { incomplete }),
    } as SnapshotEnvelope
    this.remember(revision, lists)
    this.unchangedEnvelope = { ...envelope, baseRevision: revision, datasets: {} }
    return envelope
  }

  private remember(revision: number, lists: SnapshotLists): void {
    this.sent.set(revision, lists)
    if (this.sent.size > REMEMBERED_REVISIONS) this.sent.delete(this.sent.keys().next().value!)
  }
}

const NOT_STATE = new Set<string>([...SNAPSHOT_DATASET_KEYS, '__nuvSnapshotRevision'])

function stateOf(snapshot: Snapshot) {
  return Object.fromEntries(Object.entries(snapshot).filter(([name]) => !NOT_STATE.has(name)))
}

function encodeLists(held: SnapshotLists, wanted: SnapshotLists, portion: number) {
  const lists: SnapshotLists = {}
  const datasets: Record<string, SnapshotTransportItem[] | SnapshotListChange> = {}
  const incomplete: SnapshotListName[] = []
  for (const name of SNAPSHOT_DATASET_KEYS) {
    const before = held[name]
    const after = wanted[name]
    if (!after) continue
    lists[name] = after
    if (after === before) continue
    const { list, change } = changeList(before ?? [], after, portion)
    if (list.length < after.length) {
      lists[name] = list
      incomplete.push(name)
    }
    if (!before) datasets[name] = list
    else if (change.upsert.length || change.remove.length || change.order) datasets[name] = change
  }
  return { lists, datasets, incomplete }
}

/**
 * Compares the lists. Returns the new list as the page will have it (new items beyond `portion` have to
 * wait), and the change that turns the held list into it.
 */
function changeList(held: SnapshotTransportItem[], wanted: SnapshotTransportItem[], portion: number) {
  // Usually only one item has changed. The items before and after it are the same objects, and needn't be
  // compared by content.
  const { start, end } = sharedEnds(held, wanted)
  const heldEnd = held.length - end
  const places = new Map<string, number>()
  for (let place = start; place < heldEnd; place++) places.set(snapshotItemKey(held[place]!), place)

  const chosen: SnapshotTransportItem[] = []
  const chosenPlaces: number[] = []
  const upsert: SnapshotTransportItem[] = []
  const texts: NonNullable<SnapshotListChange['texts']> = {}
  let room = portion
  for (const item of wanted.slice(start, wanted.length - end)) {
    const key = snapshotItemKey(item)
    const place = places.get(key)
    if (place === undefined) {
      if (room <= 0) continue
      room -= JSON.stringify(item).length
    }
    places.delete(key)
    chosen.push(item)
    chosenPlaces.push(place ?? held.length + chosen.length)
    const before = place === undefined ? undefined : held[place]
    if (before && deepEqual(before, item)) continue
    const hasText = before && 'finalText' in before && 'finalText' in item
    const textChange = hasText && changeOfLongText(before.finalText, item.finalText)
    if (textChange) texts[key] = textChange
    upsert.push(textChange ? { ...item, finalText: '' } : item)
  }
  const list = [...wanted.slice(0, start), ...chosen, ...wanted.slice(wanted.length - end)]
  const moved = lastMoved(end ? [...chosenPlaces, heldEnd] : chosenPlaces)
  const change: SnapshotListChange = {
    kind: 'list-change',
    upsert,
    remove: [...places.keys()],
    ...(Object.keys(texts).length > 0 && { texts }),
    ...(moved >= 0 && { order: list.slice(0, start + moved + 1).map(snapshotItemKey) }),
  }
  return { list, change }
}

/** How many items at the start and at the end of both lists are the same objects. */
function sharedEnds(first: unknown[], second: unknown[]) {
  const length = Math.min(first.length, second.length)
  let start = 0
  while (start < length && first[start] === second[start]) start++
  let end = 0
  while (end < length - start && first.at(-1 - end) === second.at(-1 - end)) end++
  return { start, end }
}

/**
 * Returns the index of the last item that stood behind its successor in the old list: all items after it are
 * in their old order. -1 when there is none. `places` holds the old index of each item. New items count as if
 * they had stood behind all old ones.
 */
const lastMoved = (places: number[]) =>
  places.findLastIndex((place, index) => index + 1 < places.length && place > places[index + 1]!)
