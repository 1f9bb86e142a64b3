import type { StartupTelemetryRecord } from '../base/dictation-records'

type Time = number | null | undefined

/** Telemetry fields that say how long each step of a dictation's start took. */
export function startupFields(record: StartupTelemetryRecord) {
  const { hotkeyAt, asrReadyAt, localCaptureStartedAt, soundCuePlayedAt, muteReadyAt } = record
  const warmServerReadyHit = record.warmServerReadyHit ?? false
  const hotkeyToAsrReady = span(hotkeyAt, asrReadyAt)
  return {
    session_id: record.sessionId,
    prewarm_hit: record.prewarmHit,
    warm_ws_hit: record.warmWsHit ?? false,
    warm_server_ready_hit: warmServerReadyHit,
    warm_miss: record.warmMiss ?? !record.prewarmHit,
    warm_claim_failed: record.warmClaimFailed ?? false,
    warm_ready_age_ms: record.warmReadyAgeMs ?? null,
    hotkey_at: hotkeyAt,
    start_session_enter_at: record.startSessionEnterAt,
    create_session_start_at: record.createSessionStartAt,
    create_session_done_at: record.createSessionDoneAt,
    runtime_start_called_at: record.runtimeStartCalledAt,
    local_capture_started_at: localCaptureStartedAt ?? null,
    recording_state_broadcast_at: record.recordingStateBroadcastAt ?? null,
    warm_wait_start_at: record.warmWaitStartAt ?? null,
    warm_wait_done_at: record.warmWaitDoneAt ?? null,
    attach_start_at: record.attachStartAt ?? null,
    attach_done_at: record.attachDoneAt ?? null,
    ws_connected_at: record.wsConnectedAt,
    start_frame_sent_at: record.startFrameSentAt,
    asr_ready_at: asrReadyAt,
    recording_visible_at: record.recordingVisibleAt,
    sound_cue_played_at: soundCuePlayedAt,
    sound_cue_done_at: record.soundCueDoneAt ?? null,
    mute_acquire_start_at: record.muteAcquireStartAt ?? null,
    mute_acquire_done_at: record.muteAcquireDoneAt ?? null,
    mute_ready_at: muteReadyAt ?? null,
    mute_degraded: record.muteDegraded ?? false,
    mute_failure_reason: record.muteFailureReason ?? null,
    first_frame_sent_at: record.firstFrameSentAt,
    first_partial_at: record.firstPartialAt,
    cold_start: record.coldStart,
    failed: record.failed,
    failure_stage: record.failureStage,

    hotkey_to_asr_ready_ms: hotkeyToAsrReady,
    hotkey_to_server_ready_ms: warmServerReadyHit ? 0 : hotkeyToAsrReady,
    create_session_ms: span(record.createSessionStartAt, record.createSessionDoneAt),
    ws_connect_ms: span(record.runtimeStartCalledAt, record.wsConnectedAt),
    hotkey_to_local_capture_ms: span(hotkeyAt, localCaptureStartedAt),
    hotkey_to_recording_state_broadcast_ms: span(hotkeyAt, record.recordingStateBroadcastAt),
    local_capture_to_recording_state_broadcast_ms: span(
      localCaptureStartedAt,
      record.recordingStateBroadcastAt,
    ),
    warm_preconnect_wait_ms: span(record.warmWaitStartAt, record.warmWaitDoneAt),
    attach_online_asr_ms: span(record.attachStartAt, record.attachDoneAt),
    local_capture_to_asr_ready_ms: span(localCaptureStartedAt, asrReadyAt),
    ready_to_recording_visible_ms: span(asrReadyAt, record.recordingVisibleAt),
    hotkey_to_sound_cue_ms: span(hotkeyAt, soundCuePlayedAt),
    ready_to_sound_cue_ms: span(asrReadyAt, soundCuePlayedAt),
    hotkey_to_sound_cue_done_ms: span(hotkeyAt, record.soundCueDoneAt),
    sound_cue_duration_ms: span(soundCuePlayedAt, record.soundCueDoneAt),
    mute_acquire_ms: span(record.muteAcquireStartAt, record.muteAcquireDoneAt),
    hotkey_to_mute_ready_ms: span(hotkeyAt, muteReadyAt),
    sound_cue_to_mute_ready_ms: span(soundCuePlayedAt, muteReadyAt),
    mute_ready_to_local_capture_ms: span(muteReadyAt, localCaptureStartedAt),
    ready_to_first_partial_ms: span(asrReadyAt, record.firstPartialAt),
    recording_visible_before_ready: isBefore(record.recordingVisibleAt, asrReadyAt),
    sound_cue_before_ready: isBefore(soundCuePlayedAt, asrReadyAt),
    local_capture_before_mute_ready: isBefore(localCaptureStartedAt, muteReadyAt),
  }
}

function span(from: Time, to: Time): number | null {
  return from == null || to == null ? null : to - from
}

function isBefore(earlier: Time, later: Time): boolean {
  return earlier != null && later != null && earlier < later
}
