// Phrases, the texts that users store for reuse, and their limits. Importing this file doesn't load the
// validation library.

export const MAX_LIVE_PHRASES = 5000
export const MAX_LIVE_PHRASE_GROUPS = 200
export const MAX_PHRASE_TEXT_CHARS = 10_000
export const MAX_PHRASE_SHORTCUT_CHARS = 256
export const MAX_GROUP_NAME_CHARS = 100
export const MAX_PHRASE_OPS_PER_BATCH = 200
export const PHRASE_ID_PATTERN = /^[A-Za-z0-9_-]{1,64}$/

export type PhrasePendingOp = 'put' | 'delete'

/** Fields that phrases and groups need for synchronisation with the back end. */
interface SyncedRecord {
  id: string
  sortOrder: number
  createdAt: string
  updatedAt: string
  /** The back end's version of the record; `null` until the back end has confirmed the record. */
  version: number | null
  pendingOp: PhrasePendingOp | null
}

export interface PhraseGroup extends SyncedRecord {
  name: string
}

export interface Phrase extends SyncedRecord {
  groupId: string | null
  text: string
  /** Search code that the user has chosen; `null` for the default one, which follows from the text. */
  shortcut: string | null
  isPinned: boolean
}

export interface PhrasesSyncStatus {
  state: 'idle' | 'syncing' | 'error' | 'offline'
  lastSyncedAt: string | null
  pendingCount: number
  errorMessage: string | null
}

export interface PhrasesSnapshot {
  groups: PhraseGroup[]
  phrases: Phrase[]
  sync: PhrasesSyncStatus
}

export const EMPTY_PHRASES_SNAPSHOT: PhrasesSnapshot = {
  groups: [],
  phrases: [],
  sync: { state: 'idle', lastSyncedAt: null, pendingCount: 0, errorMessage: null },
}

export interface PhraseBatchCreateResult {
  added: number
  skippedInvalid: number
  skippedLimit: number
}

export interface PhraseImportResult {
  imported: number
  skippedDuplicates: number
  skippedInvalid: number
}

interface PendingOperation {
  op: PhrasePendingOp
  id: string
  sortOrder: number
  createdAt: string
  updatedAt: string
  /** The back end's version of the record on which the edit is based. */
  baseVersion: number | null
}

/** An edit that the back end hasn't confirmed yet. Deletions have empty texts. */
export type PendingPhraseOperation =
  | (PendingOperation & { kind: 'group'; name: string })
  | (PendingOperation & {
      kind: 'phrase'
      groupId: string | null
      text: string
      shortcut: string | null
      isPinned: boolean
    })

const NUL = '\0'

function boundedText(text: string, maxChars: number): string | null {
  if (text.includes(NUL)) return null
  const trimmed = text.trim()
  return trimmed === '' || trimmed.length > maxChars ? null : trimmed
}

/** Returns the text as it is stored, or `null` when it is empty, too long or contains a NUL. */
export function normalizePhraseText(text: string): string | null {
  return boundedText(text, MAX_PHRASE_TEXT_CHARS)
}

/** Returns the group name as it is stored, or `null` when it is empty, too long or contains a NUL. */
export function normalizeGroupName(name: string): string | null {
  return boundedText(name, MAX_GROUP_NAME_CHARS)
}

/** Returns a search code as it is stored: trimmed and cut to the maximum length; `null` when empty. */
export function normalizePhraseShortcut(shortcut: string | null | undefined): string | null {
  const cleaned = (shortcut ?? '').replaceAll(NUL, '').trim()
  return cleaned.slice(0, MAX_PHRASE_SHORTCUT_CHARS) || null
}
