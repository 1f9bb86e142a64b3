/*
 * Builds phrases, groups and snapshots for tests, with the text or name serving as the id, so two
 * samples with the same text share an id.
 */
import type { Phrase, PhraseGroup, PhrasesSnapshot } from '#shared/phrases/records'

const SYNCED = { sortOrder: 0, createdAt: '', updatedAt: '', version: 1, pendingOp: null }

export const group = (name: string): PhraseGroup => ({ ...SYNCED, id: name, name })

/**
 * `change` is spread last, so it can override any default, even the id.
 */
export const phrase = (text: string, change: Partial<Phrase> = {}): Phrase => ({
  ...SYNCED,
  id: text,
  text,
  shortcut: null,
  groupId: null,
  isPinned: false,
  ...change,
})

export const snapshot = (phrases: Phrase[], groups: PhraseGroup[] = []): PhrasesSnapshot => ({
  groups,
  phrases,
  sync: { state: 'idle', lastSyncedAt: null, pendingCount: 0, errorMessage: null },
})
