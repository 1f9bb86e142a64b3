import { expect, test } from 'vitest'
import { nativeDragPayloadSchema } from '../capsule/records'
import { isoAfterDays } from '../demo/records'
import { DEFAULT_SETTINGS } from '../settings/schema'
import { agentWindowSnapshotSchema, appSnapshotSchema, EMPTY_RUNTIME_STATUS } from './records'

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

test('a snapshot of only its required members is completed down to the nested records', () => {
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
  expect(appSnapshotSchema.safeParse({ ...required, trashCounts: { notes: -1 } }).success).toBe(false)
})

test('the agent window knows one persona, whatever it is told', () =>
  expect(agentWindowSnapshotSchema.parse({ persona: 'fox' }).persona).toBe('bear'))

test('a drag without an intent carries the text of the note', () =>
  expect(nativeDragPayloadSchema.parse({ noteId: 'n' })).toMatchObject({ intent: 'content', files: [] }))

test('days may be negative and fractional', () =>
  expect(isoAfterDays(Date.UTC(2026, 0, 3), -1.5)).toBe('2026-01-01T12:00:00.000Z'))
