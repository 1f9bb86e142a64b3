import { changeText, type TextChange } from '../text/text-change'
import { deepEqual } from './deep-equal'
import {
  SNAPSHOT_DATASET_KEYS,
  type Snapshot,
  type SnapshotListName,
  type SnapshotLists,
  type SnapshotRevisionStamp,
  snapshotItemKey,
} from './envelope'
import type { SnapshotEnvelope, SnapshotListChange, SnapshotTransportItem } from './schema'

export type SnapshotMessage<S extends Snapshot> = (S & Partial<SnapshotRevisionStamp>) | SnapshotEnvelope

/** Turns messages back into snapshots. List items that haven't changed stay the same objects. */
export class SnapshotEnvelopeDecoder<S extends Snapshot> {
  private value: S | undefined
  /** Revision of the held snapshot; 0 when there is none yet or when it came without a revision. */
  revision = 0
  /** Names of the lists whose remaining items are still to come. */
  incomplete: readonly string[] = []

  get current(): S | undefined {
    return this.value
  }

  /** Returns `undefined` for a newer envelope that builds on another snapshot than the one held here. */
  decode(message: SnapshotMessage<S>): S | undefined {
    return '__nuvSnapshot' in message ? this.decodeEnvelope(message) : this.decodeSnapshot(message)
  }

  private decodeSnapshot(message: S & Partial<SnapshotRevisionStamp>): S {
    const { __nuvSnapshotRevision: revision = 0, ...snapshot } = message
    if (this.value && revision !== 0 && revision <= this.revision) return this.value
    this.incomplete = []
    return this.hold(revision, snapshot, (held, name) => {
      const next = (snapshot as SnapshotLists)[name]
      return next && mergeListPreservingIdentity(held ?? [], next)
    })
  }

  private decodeEnvelope(envelope: SnapshotEnvelope): S | undefined {
    const { revision, baseRevision, state, datasets } = envelope
    if (this.value && revision <= this.revision) return this.value
    if (baseRevision !== null && baseRevision !== this.revision) return undefined
    this.incomplete = envelope.incomplete ?? []
    // Only lists are taken over from the held snapshot: `state` has all other members, and a member that it
    // lacks is gone.
    return this.hold(revision, state, (held, name) => {
      const next = datasets[name]
      if (!next) return held
      return Array.isArray(next)
        ? mergeListPreservingIdentity(held ?? [], next)
        : applyChange(held ?? [], next)
    })
  }

  private hold(
    revision: number,
    members: object,
    nextList: (
      held: SnapshotTransportItem[] | undefined,
      name: SnapshotListName,
    ) => SnapshotTransportItem[] | undefined,
  ): S {
    const held: SnapshotLists = this.value ?? {}
    const lists: SnapshotLists = {}
    for (const name of SNAPSHOT_DATASET_KEYS) {
      const list = nextList(held[name], name)
      if (list) lists[name] = list
    }
    this.revision = revision
    this.value = { ...members, ...lists } as S
    return this.value
  }
}

/**
 * Replaces `held` by `next`, but keeps the objects of unchanged items. When nothing has changed, returns
 * `held` itself.
 */
export function mergeListPreservingIdentity<Item extends SnapshotTransportItem>(
  held: Item[],
  next: Item[],
): Item[] {
  const heldItems = new Map(held.map(item => [snapshotItemKey(item), item]))
  const merged = next.map(item => {
    const known = heldItems.get(snapshotItemKey(item))
    return known && deepEqual(known, item) ? known : item
  })
  const isSame = merged.length === held.length && merged.every((item, index) => item === held[index])
  return isSame ? held : merged
}

function applyChange(held: SnapshotTransportItem[], change: SnapshotListChange): SnapshotTransportItem[] {
  const items = new Map(held.map(item => [snapshotItemKey(item), item]))
  for (const key of change.remove) items.delete(key)
  for (const item of change.upsert) {
    const key = snapshotItemKey(item)
    const textChange = change.texts?.[key]
    items.set(key, textChange ? withChangedText(item, items.get(key), textChange) : item)
  }
  const first = (change.order ?? []).map(key => {
    const item = items.get(key)!
    items.delete(key)
    return item
  })
  return [...first, ...items.values()]
}

function withChangedText(
  item: SnapshotTransportItem,
  held: SnapshotTransportItem | undefined,
  change: TextChange,
): SnapshotTransportItem {
  const text = held && 'finalText' in held ? held.finalText : ''
  return { ...item, finalText: changeText(text, change) } as SnapshotTransportItem
}
