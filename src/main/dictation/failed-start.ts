import { broadcastSessionSnapshot, unregisterActionHotkeys, unregisterEscapeCancel } from '../base/host'
import { stopPowerSaveBlocker } from '../base/power-save'
import { isSessionSuperseded } from '../base/session-lifecycle'
import { mainState } from '../base/state'
import { clearPendingHudSession } from '../hud/hud-session-view'
import { hideHud } from '../hud/hud-window'
import { showNoticeInHud } from '../hud/notices'
import type { DictationServices } from './collaborators'
import type { StartAttempt } from './start-attempt'
import { mapRecordingStartError } from './start-errors'
import { forgetStartup, markStartupFailed } from './startup-record'
import { releaseActiveSystemAudioMute } from './system-audio-mute'

/** Nothing of the start survives. What a newer dictation has begun meanwhile is left alone. */
export async function cleanUpFailedStart(
  services: DictationServices,
  attempt: StartAttempt,
  error: Error,
): Promise<void> {
  attempt.abort(error)
  const mute = await attempt.pendingMute
  if (mute && mute !== mainState.activeSystemAudioMute)
    await releaseMute(mute, 'pending mute after start failure')
  if (!attempt.isLatest) return releaseMute(attempt.adoptedMute, 'stale active mute after superseded startup')

  endSession(services, attempt)
  if (mainState.hudNotice) broadcastSessionSnapshot()
  else if (isSessionSuperseded(error)) {
    hideHud()
    broadcastSessionSnapshot()
  } else showNoticeInHud({ kind: 'error', ...mapRecordingStartError(error) })
  stopPowerSaveBlocker()
  await releaseMute(mainState.activeSystemAudioMute, 'active mute after start failure')
  await attempt.actionHotkeys
  if (attempt.isLatest) await unregisterActionHotkeys().catch(() => {})
  if (!attempt.isLatest) return releaseMute(attempt.adoptedMute, 'stale active mute after superseded startup')
  if (!attempt.hasClaimedWarmSession) return
  services.warm.clearWarmRebuildDeadline()
  void services.warm.triggerWarmRefresh()
}

function endSession({ runtime, telemetry }: DictationServices, { startup }: StartAttempt): void {
  markStartupFailed(telemetry, startup, startup.runtimeStartCalledAt ? 'runtime' : 'unknown')
  clearPendingHudSession()
  unregisterEscapeCancel()
  mainState.queuedPendingStopTrigger = null
  const { sessionId } = startup
  if (!sessionId) return
  forgetStartup(sessionId)
  if (mainState.activeSession?.sessionId !== sessionId) return
  runtime
    .cancelSession(sessionId)
    .catch(error => console.warn('[nuv] cancel runtime session after start failure failed', error))
  Object.assign(mainState, { activeSession: null, activePartialText: null, activePartialRawText: null })
}

async function releaseMute(mute: StartAttempt['adoptedMute'], name: string): Promise<void> {
  if (!mute) return
  await releaseActiveSystemAudioMute(mute).catch(error => console.warn(`[nuv] dispose ${name}`, error))
}
