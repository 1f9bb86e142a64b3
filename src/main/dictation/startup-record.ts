// How a start went, timed from the key to the first text. Each start is reported once.
import type { StartupTelemetryRecord } from '../base/dictation-records'
import { mainLog } from '../base/log'
import type { Telemetry } from '../telemetry/telemetry'

/** What may still be missing then doesn't come any more. */
const STARTUP_TELEMETRY_FORCE_MS = 1_500

export type StartupFailureStage =
  'cancelled' | 'runtime' | 'create_session' | 'start_frame' | 'ws_connect' | 'unknown'

type Moment = {
  [Key in keyof StartupTelemetryRecord]-?: Key extends `${string}At` ? Key : never
}[keyof StartupTelemetryRecord]

/** Where the record keeps each moment that the log names, and since when it has taken. */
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

/** Now. */
export function mark(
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

/** With `force` it does without the first sound and the first text. */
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

/** Now if everything is known, else as soon as it is, or when nothing more will come. */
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
