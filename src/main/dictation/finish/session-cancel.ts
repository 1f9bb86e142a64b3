import { broadcastSessionSnapshot, unregisterActionHotkeys } from '../../base/host'
import { clearHudNotice } from '../../base/notices'
import { clearPendingHudSession } from '../../base/pending-session'
import { stopPowerSaveBlocker } from '../../base/power-save'
import { advanceSessionLifecycle, isSessionTokenCurrent } from '../../base/session-lifecycle'
import { mainState } from '../../base/state'
import { clearActiveSession } from '../active-session'
import type { DictationServices } from '../collaborators'
import { releaseActiveSystemAudioMute } from '../sound/system-audio-mute'
import { abortCurrentStart } from '../start/start-attempt'
import { forgetStartup, markStartupFailed } from '../start/startup-record'

let cancelInFlight: Promise<void> | null = null

/** Ends the dictation without a result. Whoever asks while one is being cancelled waits for the same end. */
export function cancelSession(services: DictationServices): Promise<void> {
  cancelInFlight ??= cancelSessionNow(services).finally(() => {
    cancelInFlight = null
    mainState.isCancelling = false
  })
  return cancelInFlight
}

async function cancelSessionNow(services: DictationServices): Promise<void> {
  const { activeSession, pendingHudSession, startSessionPromise } = mainState
  if (!activeSession && !pendingHudSession && !startSessionPromise) return
  abortCurrentStart()
  if (activeSession) return cancelCapture(services, activeSession.sessionId)

  services.phoneMic.noteSessionCancelled()
  clearPendingHudSession()
  broadcastSessionSnapshot()
}

async function cancelCapture(services: DictationServices, sessionId: string): Promise<void> {
  const { runtime, telemetry, phoneMic, warm } = services
  const token = advanceSessionLifecycle()
  phoneMic.noteSessionCancelled(sessionId)
  mainState.stopping = true
  mainState.isCancelling = true
  // The next Escape belongs to the application in front again.
  broadcastSessionSnapshot()
  markStartupFailed(telemetry, mainState.startupTelemetry.get(sessionId), 'cancelled')
  forgetStartup(sessionId)
  unregisterActionHotkeys().catch(error => console.warn('[nuv] unregisterActionHotkeys failed', error))
  const mute = mainState.activeSystemAudioMute
  await runtime.cancelSession(sessionId).catch(error => console.error('[nuv] cancelSession error', error))
  releaseActiveSystemAudioMute(mute).catch(error =>
    console.warn('[nuv] restore audio after cancellation failed', error),
  )

  const { activeSession } = mainState
  if (!isSessionTokenCurrent(token)) {
    // A newer dictation has begun and owns the rest.
    if (!activeSession || activeSession.sessionId === sessionId) mainState.stopping = false
    return
  }
  if (mainState.warmConsumedSessionId === sessionId) warm.clearWarmRebuildDeadline()
  mainState.stopping = false
  clearActiveSession()
  clearHudNotice()
  stopPowerSaveBlocker()
  warm.dictationEnded()
  broadcastSessionSnapshot()
}
