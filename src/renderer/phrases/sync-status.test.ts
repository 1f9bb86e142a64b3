/*
 * Checks which single state the footer shows when several could apply, with one row for each
 * phase.
 */
import { expect, test } from 'vitest'
import type { PhrasesSyncStatus } from '#shared/phrases/records'
import { syncStatusView } from './sync-status'

const idle: PhrasesSyncStatus = {
  state: 'idle',
  lastSyncedAt: '2026-05-01T08:00:00Z',
  pendingCount: 0,
  errorMessage: null,
}

// The first three rows set conditions that compete: a sync asked for by hand hides 'offline',
// while waiting edits hide neither 'offline' nor an error.
test.each([
  ['asked for by hand', { ...idle, state: 'offline' as const }, true, { phase: 'syncing' }],
  [
    'offline with edits',
    { ...idle, state: 'offline' as const, pendingCount: 2 },
    false,
    { phase: 'offline', count: 2 },
  ],
  [
    'failed with edits',
    { ...idle, state: 'error' as const, pendingCount: 2, errorMessage: 'full' },
    false,
    { phase: 'error', message: 'full' },
  ],
  ['edited', { ...idle, pendingCount: 1 }, false, { phase: 'pending', count: 1 }],
  ['at rest', idle, false, { phase: 'synced', at: idle.lastSyncedAt }],
])('the footer shows one state of the synchronisation: %s', (_, status, isAskedFor, view) => {
  expect(syncStatusView(status, isAskedFor)).toEqual(view)
})
