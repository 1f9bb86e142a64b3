// Times each step from the hotkey to the first recognised text, and reports each start to telemetry once.
import type { StartupTelemetryRecord } from '../base/dictation-records'
import { mainLog } from '../base/log'
import type { Telemetry } from '../telemetry/telemetry'

/** Time after which a start is reported even if the first sound or the first text is still missing. */
const STARTUP_TELEMETRY_FORCE_MS = 1_500

export type StartupFailureStage =
  'cancelled' | 'runtime' | 'create_session' | 'start_frame' | 'ws_connect' | 'unknown'

type Moment = {
  [Key in keyof StartupTelemetryRecord]-?: Key extends `${string}At` ? Key : never
}[keyof StartupTelemetryRecord]

/**
 * For each phase in the log: the field of the record that stores its time, and the field with the time from
 * which its duration is measured. Either can be missing.
 */
const MOMENTS = {
  recording_start_cue_played: ['soundCuePlayedAt'],
  recording_start_cue_done: ['soundCueDoneAt', 'soundCuePlayedAt'],
  recording_start_cue_degraded: [],
  system_audio_mute_start: ['muteAcquireStartAt'],
  system_audio_muted: ['muteReadyAt', 'muteAcquireStartAt'],
  system_audio_mute_degraded: [],
  local_capture_started: ['localCaptureStartedAt'],
  recording_state_broadcast: ['recordingStateBroadcastAt'],
  warm_preconnect_wait_start: ['warmWaitStartAt'],
  warm_preconnect_wait_done: ['warmWaitDoneAt', 'warmWaitStartAt'],
  online_asr_attach_start: ['attachStartAt'],
  online_asr_attach_done: ['attachDoneAt', 'attachStartAt'],
} satisfies Record<string, [reached?: Moment, since?: Moment]>

export function createStartupTelemetry(hotkeyAt: number): StartupTelemetryRecord {
  return {
    sessionId: '',
    prewarmHit: false,
    hotkeyAt,
    startSessionEnterAt: Date.now(),
    coldStart: false,
    failed: false,
  }
}

/** Stores the current time for a phase of the dictation's start, and logs the phase. */
export function logPhase(
  record: StartupTelemetryRecord,
  phase: keyof typeof MOMENTS,
  fields: Record<string, unknown> = {},
): void {
  const now = Date.now()
  const [reached, since]: [reached?: Moment, since?: Moment] = MOMENTS[phase]
  if (reached) record[reached] = now
  const line = {
    phase,
    session_id: record.sessionId || null,
    since_hotkey_ms: now - record.hotkeyAt,
    since_start_session_ms: now - record.startSessionEnterAt,
    ...(since && { duration_ms: now - record[since]! }),
    ...fields,
  }
  mainLog(`[nuv][startup-waterfall] ${JSON.stringify(line)}`)
}

/**
 * Reports the start to telemetry once all its times are known. With `force`, those of the first sound and the
 * first text may be missing.
 */
export function finalizeStartupTelemetry(
  telemetry: Telemetry,
  record: StartupTelemetryRecord,
  { force = false } = {},
): void {
  if (!record.readyCueHandled || !record.asrReadyAt || !record.recordingVisibleAt) return
  if (!force && !(record.firstFrameSentAt && record.firstPartialAt)) return
  record.firstFrameSentAt ??= record.asrReadyAt
  sendOnce(telemetry, record)
}

/**
 * Reports the start now if all its times are known. Otherwise tries again after STARTUP_TELEMETRY_FORCE_MS,
 * then without waiting for the first sound and text.
 */
export function finalizeStartupSoon(telemetry: Telemetry, record: StartupTelemetryRecord): void {
  finalizeStartupTelemetry(telemetry, record)
  setTimeout(
    () => finalizeStartupTelemetry(telemetry, record, { force: true }),
    STARTUP_TELEMETRY_FORCE_MS,
  ).unref()
}

export function markReadyCueHandled(telemetry: Telemetry, record: StartupTelemetryRecord): void {
  const isNews = !record.readyCueHandled
  record.readyCueHandled = true
  if (isNews) finalizeStartupSoon(telemetry, record)
  else finalizeStartupTelemetry(telemetry, record)
}

export function markStartupFailed(
  telemetry: Telemetry,
  record: StartupTelemetryRecord,
  failureStage: StartupFailureStage = record.runtimeStartCalledAt ? 'runtime' : 'unknown',
): void {
  if (record.telemetryFinalized) return
  Object.assign(record, { failed: true, failureStage })
  sendOnce(telemetry, record)
}

function sendOnce(telemetry: Telemetry, record: StartupTelemetryRecord): void {
  if (record.telemetryFinalized) return
  record.telemetryFinalized = true
  telemetry.trackSessionStartup({
    ...record,
    sessionId: record.sessionId || `startup-${record.startSessionEnterAt}`,
    failureStage: record.failureStage ?? 'unknown',
  })
}
