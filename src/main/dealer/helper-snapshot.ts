import { systemContactsSchema } from '#shared/settings/schema'
import type { AppSnapshot } from '#shared/snapshot/records'

/** What the helper gets of a snapshot: how things look and what it is to block, and nothing that the user has written. */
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
