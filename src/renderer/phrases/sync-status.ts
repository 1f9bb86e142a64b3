/*
 * Reduces the sync status to the one phase that the footer shows, along with the value which that
 * phase needs.
 */
import type { PhrasesSyncStatus } from '#shared/phrases/records'

export type SyncStatusView =
  | { phase: 'syncing' }
  | { phase: 'offline' | 'pending'; count: number }
  | { phase: 'error'; message: string | null }
  | { phase: 'synced'; at: string | null }

/** Returns the state of the synchronisation that the footer shows: the most urgent one. */
export function syncStatusView(status: PhrasesSyncStatus, isAskedFor: boolean): SyncStatusView {
  const { state, pendingCount: count, errorMessage, lastSyncedAt } = status
  // The order of the checks is the order of urgency: offline with 2 waiting edits yields 'offline'
  // with count 2, not 'pending'.
  if (isAskedFor || state === 'syncing') return { phase: 'syncing' }
  if (state === 'offline') return { phase: 'offline', count }
  if (state === 'error') return { phase: 'error', message: errorMessage }
  return count > 0 ? { phase: 'pending', count } : { phase: 'synced', at: lastSyncedAt }
}
