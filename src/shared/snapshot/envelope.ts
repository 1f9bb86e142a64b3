// A snapshot travels whole but for its long lists: of those, a page gets only what changed.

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

/** Marks the snapshot object itself. */
export function stampSnapshotRevision<S extends Snapshot>(snapshot: S): S & SnapshotRevisionStamp {
  latestRevision += 1
  return Object.assign(snapshot, { __nuvSnapshotRevision: latestRevision })
}

/**
 * How much of a list's new items goes into one envelope, in characters. The rest waits until the page asks for it, so
 * that neither the process nor what the user does next is held up by thousands of texts.
 */
export const PORTION = { unasked: 10_000, asked: 100_000 }
/** A page that missed more envelopes than this gets its lists anew. */
const REMEMBERED = 20

export interface EncodeOptions {
  /** The revision that the page says it has: 0 when it has none. Without it, the last one that was encoded. */
  held?: number
  portion?: number
}

/**
 * Encodes the snapshots that one page gets on one channel. It keeps what was sent without copying it: a snapshot and
 * its lists must never change after they were encoded.
 */
export class SnapshotEnvelopeEncoder {
  /** The lists that a page holds with each of the last revisions. */
  private readonly sent = new Map<number, SnapshotLists>()
  /** For a snapshot that the page was sent already. */
  private repetition: SnapshotEnvelope | null = null

  encode(
    snapshot: Snapshot & Partial<SnapshotRevisionStamp>,
    { held = this.repetition?.revision ?? 0, portion = PORTION.unasked }: EncodeOptions = {},
  ): SnapshotEnvelope {
    const revision = snapshot.__nuvSnapshotRevision ?? stampSnapshotRevision(snapshot).__nuvSnapshotRevision
    if (this.repetition && revision <= this.repetition.revision) return this.repetition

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
    this.repetition = { ...envelope, baseRevision: revision, datasets: {} }
    return envelope
  }

  private remember(revision: number, lists: SnapshotLists): void {
    this.sent.set(revision, lists)
    if (this.sent.size > REMEMBERED) this.sent.delete(this.sent.keys().next().value!)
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

/** The wanted list, but for new items that have to wait, and how it comes out of the one that is held. */
function changeList(held: SnapshotTransportItem[], wanted: SnapshotTransportItem[], portion: number) {
  // Hardly ever has more than one item changed. What is the same on both sides of it is not looked at.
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

/** From the item behind it on, all stand in their old order; -1 when that holds for the whole list. */
const lastMoved = (places: number[]) =>
  places.findLastIndex((place, index) => index + 1 < places.length && place > places[index + 1]!)
