import type { Phrase, PhraseGroup, PhrasePendingOp } from '#shared/phrases/records'
import { clampSortOrder } from './phrases-order'

/** Columns that phrases and groups have in common. */
export interface SyncedRow {
  id: string
  sort_order: number
  created_at: string
  updated_at: string
  /** Time of deletion. The row of a deleted item stays, even after the server has confirmed the deletion. */
  deleted_at: string | null
  /** Version number from the server; null until it has confirmed the row. */
  version: number | null
  seq: number
  pending_op: PhrasePendingOp | null
}

export interface PhraseGroupRow extends SyncedRow {
  name: string
}

export interface PhraseRow extends SyncedRow {
  group_id: string | null
  text: string
  shortcut: string | null
  is_pinned: number
}

function syncedFields(row: SyncedRow) {
  return {
    id: row.id,
    sortOrder: clampSortOrder(row.sort_order),
    createdAt: row.created_at,
    updatedAt: row.updated_at,
    version: row.version,
    pendingOp: row.pending_op,
  }
}

export function groupRowToRecord(row: PhraseGroupRow): PhraseGroup {
  return { ...syncedFields(row), name: row.name }
}

export function phraseRowToRecord(row: PhraseRow): Phrase {
  return {
    ...syncedFields(row),
    groupId: row.group_id,
    text: row.text,
    shortcut: row.shortcut,
    isPinned: row.is_pinned !== 0,
  }
}
