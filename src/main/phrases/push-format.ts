// Converts edits to the format of the back end, and packs them into requests.
import { MAX_PHRASE_OPS_PER_BATCH, type PendingPhraseOperation } from '#shared/phrases/records'

const LARGEST_BATCH_BYTES = 1_500_000
/** Size of a request without its operations, rounded up. */
const ENVELOPE_BYTES = 24

export function toPhraseWireOp(operation: PendingPhraseOperation) {
  const { id, kind, op, baseVersion: base_version } = operation
  if (op === 'delete') return { op: `delete_${kind}` as const, id, base_version }
  const times = {
    sort_order: operation.sortOrder,
    created_at: operation.createdAt,
    updated_at: operation.updatedAt,
  }
  if (operation.kind === 'group') {
    return { op: 'put_group' as const, id, name: operation.name, ...times, base_version }
  }
  const { groupId: group_id, text, shortcut, isPinned: is_pinned } = operation
  return { op: 'put_phrase' as const, id, group_id, text, shortcut, is_pinned, ...times, base_version }
}

/**
 * Packs the operations, in their order, into as few requests as their number and size allow. An operation
 * that is too large is sent alone.
 */
export function packPhraseBatches(
  operations: PendingPhraseOperation[],
  largestBytes = LARGEST_BATCH_BYTES,
): PendingPhraseOperation[][] {
  const batches: PendingPhraseOperation[][] = []
  let bytes = 0
  for (const operation of operations) {
    const size = Buffer.byteLength(JSON.stringify(toPhraseWireOp(operation))) + 1
    const batch = batches.at(-1)
    if (batch && batch.length < MAX_PHRASE_OPS_PER_BATCH && bytes + size <= largestBytes) {
      batch.push(operation)
      bytes += size
    } else {
      batches.push([operation])
      bytes = ENVELOPE_BYTES + size
    }
  }
  return batches
}
