// A snapshot travels whole but for its long lists: of those, a page gets only what changed.
import type { AppSnapshot, CapsuleWindowSnapshot } from '../records/snapshot'
import { deepEqual } from './deep-equal'
import type { SnapshotEnvelope, SnapshotListChange, SnapshotTransportItem } from './schema'

export type { SnapshotEnvelope } from './schema'
export type Snapshot = AppSnapshot | CapsuleWindowSnapshot
export type SnapshotRevisionStamp = { __nuvSnapshotRevision: number }

export const SNAPSHOT_DATASET_KEYS = [
  'notes',
  'history',
  'folders',
  'deletedNotes',
  'deletedHistory',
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
 * Encodes the snapshots that one page gets on one channel. It keeps the last one without copying it: a
 * snapshot and its lists must never change after they were encoded.
 */
export class SnapshotEnvelopeEncoder {
  private previous: Snapshot | null = null
  private previousEnvelope: SnapshotEnvelope | null = null

  encode(snapshot: Snapshot & Partial<SnapshotRevisionStamp>): SnapshotEnvelope {
    const revision = snapshot.__nuvSnapshotRevision ?? stampSnapshotRevision(snapshot).__nuvSnapshotRevision
    if (this.previousEnvelope && revision <= this.previousEnvelope.revision) return this.previousEnvelope

    const envelope = {
      __nuvSnapshot: 1,
      revision,
      baseRevision: this.previousEnvelope?.revision ?? null,
      state: stateOf(snapshot),
      datasets: changedLists(this.previous ?? {}, snapshot),
    } as SnapshotEnvelope
    this.previous = snapshot
    this.previousEnvelope = envelope
    return envelope
  }
}

const NOT_STATE = new Set<string>([...SNAPSHOT_DATASET_KEYS, '__nuvSnapshotRevision'])

function stateOf(snapshot: Snapshot) {
  return Object.fromEntries(Object.entries(snapshot).filter(([name]) => !NOT_STATE.has(name)))
}

function changedLists(previous: SnapshotLists, next: SnapshotLists) {
  const changes: Record<string, SnapshotTransportItem[] | SnapshotListChange> = {}
  for (const name of SNAPSHOT_DATASET_KEYS) {
    const before = previous[name]
    const after = next[name]
    if (!after || after === before) continue
    const change = before ? listChange(before, after) : after
    if (change) changes[name] = change
  }
  return changes
}

function listChange(
  before: SnapshotTransportItem[],
  after: SnapshotTransportItem[],
): SnapshotListChange | null {
  const keysBefore = before.map(snapshotItemKey)
  const order = after.map(snapshotItemKey)
  const held = new Map(before.map((item, index) => [keysBefore[index], item]))
  const kept = new Set(order)
  const upsert = after.filter((item, index) => !deepEqual(held.get(order[index]), item))
  const remove = keysBefore.filter(key => !kept.has(key))
  const moved = order.length !== keysBefore.length || order.some((key, index) => key !== keysBefore[index])
  if (!upsert.length && !moved) return null
  return { kind: 'list-change', upsert, remove, ...(moved && { order }) }
}
