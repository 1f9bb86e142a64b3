/*
 * Checks how the snapshot schemas treat incomplete or wrong input: they fill in missing members,
 * refuse a negative count and replace an unknown persona.
 */
import { expect, test } from 'vitest'
import { DEFAULT_SETTINGS } from '../settings/schema'
import { agentWindowSnapshotSchema, appSnapshotSchema, EMPTY_RUNTIME_STATUS } from './records'

/**
 * These members have no default, so parsing fails without them; even the nullable ones must be
 * present.
 */
const required = {
  settings: DEFAULT_SETTINGS,
  history: [],
  runtime: EMPTY_RUNTIME_STATUS,
  permissions: {},
  devices: [],
  activeSession: null,
  target: null,
  lastResult: null,
}

test('missing members of a snapshot get their defaults, also in nested records', () => {
  expect(appSnapshotSchema.parse(required)).toMatchObject({
    demoMode: { active: false, locale: null, revision: 0 },
    uiLocale: { systemLocale: 'en', resolved: 'en' },
    notes: [],
    deletedNotes: [],
    trashCounts: { notes: 0, history: 0 },
    sessionRejected: false,
    capsule: { mode: 'hidden', filter: 'all', targetStatus: 'unavailable' },
    dealer: { active: false, panes: [], stress: { enabled: false, intervalMs: 5000 } },
    warmSession: { warmState: 'empty', warmPhase: null },
    update: { state: 'idle', progress: 0 },
    auth: { status: 'unauthenticated', profile: null, profileHydrated: false },
    phoneMic: { listening: false, devices: [] },
  })
  // A default replaces only a missing value, so -1 is refused instead of becoming 0.
  expect(appSnapshotSchema.safeParse({ ...required, trashCounts: { notes: -1 } }).success).toBe(false)
})

// `catch` in the schema replaces the invalid value; `default` alone would let parsing fail.
test('an unknown persona of the agent window becomes the bear', () =>
  expect(agentWindowSnapshotSchema.parse({ persona: 'fox' }).persona).toBe('bear'))
