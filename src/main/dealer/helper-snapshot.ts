import { systemContactsSchema } from '#shared/settings/schema'
import type { AppSnapshot } from '#shared/snapshot/records'

/**
 * Returns the snapshot for the helper. It keeps the theme, the language and what to block, but nothing that
 * the user has written or said.
 */
export function snapshotForDealerHelper(snapshot: AppSnapshot): AppSnapshot {
  const { settings } = snapshot
  return {
    ...snapshot,
    settings: { ...settings, dictionary: [], systemContacts: systemContactsSchema.parse({}) },
    notes: [],
    history: [],
    folders: [],
    deletedNotes: [],
    deletedHistory: [],
    lastResult: null,
    activeSession: null,
    target: null,
    partialText: null,
    partialRawText: null,
    retryablePolish: null,
  }
}
