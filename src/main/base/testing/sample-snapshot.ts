import type { DictationSession } from '#shared/dictation/records'
import { DEFAULT_SETTINGS } from '#shared/settings/schema'
import { type AppSnapshot, appSnapshotSchema, EMPTY_RUNTIME_STATUS } from '#shared/snapshot/records'
import { Dictation, type DictationPhase } from '../dictation'

/** Creates the snapshot for a signed-in user without any data. `members` replaces parts of it. */
export function sampleSnapshot(members: Partial<AppSnapshot> = {}): AppSnapshot {
  const snapshot = appSnapshotSchema.parse({
    settings: { ...DEFAULT_SETTINGS, setupCompleted: true, onboardingVersion: 2 },
    history: [],
    runtime: EMPTY_RUNTIME_STATUS,
    permissions: {},
    devices: [],
    activeSession: null,
    target: null,
    lastResult: null,
    auth: { status: 'authenticated' },
  })
  return { ...snapshot, ...members }
}

export function sampleDictation(phase: DictationPhase = 'running'): Dictation {
  const times = { hotkeyAt: 0, startSessionEnterAt: 0 }
  const startup = { sessionId: 'session-1', prewarmHit: false, coldStart: false, failed: false, ...times }
  return Object.assign(new Dictation(startup), { phase })
}

export function sampleSession(members: Partial<DictationSession> = {}): DictationSession {
  return {
    captureBinding: 'bound',
    sessionId: 'session-1',
    startedAt: '2026-01-01T09:00:00.000Z',
    platform: 'unknown',
    targetApp: 'Editor',
    audioDeviceId: 'default',
    mode: 'both',
    trigger: 'click',
    state: 'recording',
    purpose: 'dictation',
    action: 'insert',
    ...members,
  }
}
