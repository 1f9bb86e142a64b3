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

/** Turns messages back into whole snapshots. What did not change stays the same object. */
export class SnapshotEnvelopeDecoder<S extends Snapshot> {
  private value: S | undefined
  private revision = 0

  get current(): S | undefined {
    return this.value
  }

  /** Gives nothing for an envelope that builds on a snapshot that is not held. */
  decode(message: SnapshotMessage<S>): S | undefined {
    return '__nuvSnapshot' in message ? this.decodeEnvelope(message) : this.decodeSnapshot(message)
  }

  private decodeSnapshot(message: S & Partial<SnapshotRevisionStamp>): S {
    const { __nuvSnapshotRevision: revision = 0, ...snapshot } = message
    if (this.value && revision !== 0 && revision <= this.revision) return this.value
    return this.hold(revision, snapshot, (held, name) => {
      const next = (snapshot as SnapshotLists)[name]
      return next && mergeListPreservingIdentity(held ?? [], next)
    })
  }

  private decodeEnvelope({ revision, baseRevision, state, datasets }: SnapshotEnvelope): S | undefined {
    if (this.value && revision <= this.revision) return this.value
    if (baseRevision !== null && baseRevision !== this.revision) return undefined
    // Of the held snapshot only lists stay: `state` has every other member, and one that it lacks is gone.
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

/** The list to hold when `next` arrives whole: `held` itself when nothing changed. */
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
  for (const item of change.upsert) items.set(snapshotItemKey(item), item)
  return change.order ? change.order.map(key => items.get(key)!) : [...items.values()]
}

/** Takes in every message of a channel, and reads a whole snapshot when one was missed. */
export class SnapshotEnvelopeReceiver<S extends Snapshot> {
  private readonly decoder = new SnapshotEnvelopeDecoder<S>()
  private recovery: Promise<void> | undefined

  constructor(private readonly readBaseline: () => Promise<SnapshotMessage<S>>) {}

  get current(): S | undefined {
    return this.decoder.current
  }

  accept(message: SnapshotMessage<S>): S | undefined {
    return this.decoder.decode(message)
  }

  /** Hand on `current` afterwards, not the result: a newer message may have come in the meantime. */
  async receive(message: SnapshotMessage<S>): Promise<S> {
    for (;;) {
      const snapshot = this.accept(message)
      if (snapshot) return snapshot
      this.recovery ??= this.recover().finally(() => {
        this.recovery = undefined
      })
      await this.recovery
    }
  }

  private async recover(): Promise<void> {
    if (!this.accept(await this.readBaseline())) throw new Error('Snapshot baseline unavailable')
  }
}
