// Around the moment in which the microphone opens: the start cue sounds and then the computer falls silent.
// Nothing here keeps anybody from dictating; what fails or takes too long is done without.
import type { UserSettings } from '#shared/settings/schema'
import type { MuteLease, StartupTelemetryRecord } from '../../base/dictation-records'
import { mainState } from '../../base/state'
import { playRecordingCue } from '../sound/recording-cues'
import {
  type MutePreparation,
  releaseActiveSystemAudioMute,
  type SystemAudio,
} from '../sound/system-audio-mute'
import { type RaceOutcome, raceWithTimeout, START_CUE_BUDGET_MS } from './race-with-timeout'
import { logStartupWaterfall } from './startup-record'

/** For each of its two steps. */
const MUTE_ACQUIRE_BUDGET_MS = 2_000

export interface CapturePreparation {
  startup: StartupTelemetryRecord
  settings: Pick<UserSettings, 'recordingSoundEnabled' | 'muteOnRecord'>
  systemAudio: SystemAudio
  /** Throws when the start is over. */
  assertCurrent(): void
}

/** Null when nothing was muted. */
export async function prepareCaptureCueAndMute(context: CapturePreparation): Promise<MuteLease | null> {
  const { startup, settings, assertCurrent } = context
  if (!settings.muteOnRecord) {
    await playStartCue(context)
    assertCurrent()
    return null
  }
  startup.muteAcquireStartAt = Date.now()
  logStartupWaterfall(startup, 'system_audio_mute_start', { timeout_ms: MUTE_ACQUIRE_BUDGET_MS })
  // It is reserved while the cue sounds, which must still be heard.
  const preparing = prepareMute(context)
  try {
    await playStartCue(context)
    assertCurrent()
    const prepared = await preparing
    assertCurrent()
    const muted = prepared.kind === 'ok' ? await commitMute(context, prepared.value) : prepared
    startup.muteAcquireDoneAt = Date.now()
    return await acceptMute(context, muted)
  } finally {
    void preparing.then(prepared => {
      if (prepared.kind === 'ok') void prepared.value.abandon()
    })
  }
}

export async function playStartCue({ startup, settings }: CapturePreparation): Promise<void> {
  if (settings.recordingSoundEnabled) {
    const playedAt = Date.now()
    startup.soundCuePlayedAt = playedAt
    logStartupWaterfall(startup, 'recording_start_cue_played')
    const outcome = await raceWithTimeout(() =>
      playRecordingCue('start', { enabled: true, window: mainState.mainWindow }),
    )
    if (outcome.kind === 'timeout') {
      console.warn('[nuv] recording start cue timed out before capture; starting degraded', {
        timeoutMs: START_CUE_BUDGET_MS,
      })
      logStartupWaterfall(startup, 'recording_start_cue_degraded', {
        reason: `timeout_${START_CUE_BUDGET_MS}ms`,
      })
    }
    if (outcome.kind === 'error') console.warn('[nuv] recording start cue failed', outcome.error)
    startup.soundCueDoneAt = Date.now()
    logStartupWaterfall(startup, 'recording_start_cue_done', {
      duration_ms: startup.soundCueDoneAt - playedAt,
    })
  }
  startup.readyCueHandled = true
}

function prepareMute({
  systemAudio,
  assertCurrent,
}: CapturePreparation): Promise<RaceOutcome<MutePreparation>> {
  return raceWithTimeout(
    async signal => {
      assertCurrent()
      await releaseActiveSystemAudioMute()
      assertCurrent()
      return systemAudio.prepareMute(signal)
    },
    late => late.abandon(),
    MUTE_ACQUIRE_BUDGET_MS,
  )
}

function commitMute(
  { assertCurrent }: CapturePreparation,
  preparation: MutePreparation,
): Promise<RaceOutcome<MuteLease>> {
  return raceWithTimeout<MuteLease>(
    async signal => {
      assertCurrent()
      return preparation.commit(signal)
    },
    late => late.release(),
    MUTE_ACQUIRE_BUDGET_MS,
  )
}

async function acceptMute(
  { startup, assertCurrent }: CapturePreparation,
  muted: RaceOutcome<MuteLease>,
): Promise<MuteLease | null> {
  if (muted.kind === 'ok') {
    try {
      assertCurrent()
    } catch (error) {
      await muted.value.release()
      throw error
    }
    startup.muteReadyAt = startup.muteAcquireDoneAt
    logStartupWaterfall(startup, 'system_audio_muted', {
      duration_ms: Date.now() - startup.muteAcquireStartAt!,
    })
    return muted.value
  }
  assertCurrent()
  const reason = muted.kind === 'timeout' ? `timeout_${MUTE_ACQUIRE_BUDGET_MS}ms` : muted.error.message
  startup.muteDegraded = true
  startup.muteFailureReason = reason
  logStartupWaterfall(startup, 'system_audio_mute_degraded', { reason })
  console.warn('[nuv] mute system audio failed before capture; starting degraded', reason)
  return null
}
