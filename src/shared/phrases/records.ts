// Phrases and their limits, for pages too: the validator stays with the requests.

export const MAX_LIVE_PHRASES = 5000
export const MAX_LIVE_PHRASE_GROUPS = 200
export const MAX_PHRASE_TEXT_CHARS = 10_000
export const MAX_PHRASE_SHORTCUT_CHARS = 256
export const MAX_GROUP_NAME_CHARS = 100
export const MAX_PHRASE_OPS_PER_BATCH = 200
export const PHRASE_ID_PATTERN = /^[A-Za-z0-9_-]{1,64}$/

export type PhrasePendingOp = 'put' | 'delete'

/** What phrases and groups carry for the synchronisation with the back end. */
interface SyncedRecord {
  id: string
  sortOrder: number
  createdAt: string
  updatedAt: string
  /** Null until the server has confirmed the record. */
  version: number | null
  pendingOp: PhrasePendingOp | null
}

export interface PhraseGroup extends SyncedRecord {
  name: string
}

export interface Phrase extends SyncedRecord {
  groupId: string | null
  text: string
  /** The input code that stands for the text. */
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
  /** The server's version that the edit was made against. */
  baseVersion: number | null
}

/** An edit that the server has not seen yet. Deletions carry empty texts. */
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

/** The text as it is stored, or null when it can't be a phrase. */
export function normalizePhraseText(text: string): string | null {
  return boundedText(text, MAX_PHRASE_TEXT_CHARS)
}

/** The group name as it is stored, or null when it can't be one. */
export function normalizeGroupName(name: string): string | null {
  return boundedText(name, MAX_GROUP_NAME_CHARS)
}

/** The input code as it is stored: cleaned and cut, null for none. */
export function normalizePhraseShortcut(shortcut: string | null | undefined): string | null {
  const cleaned = (shortcut ?? '').replaceAll(NUL, '').trim()
  return cleaned.slice(0, MAX_PHRASE_SHORTCUT_CHARS) || null
}
