import type { DictationSession } from '#shared/dictation/records'
import type { SessionCancelOptions } from '../../base/dictation-records'
import { endsWithin } from '../../base/ends-within'
import { broadcastSessionSnapshot } from '../../base/host'
import { mt } from '../../base/language'
import { clearHudNotice, showNoticeInHud } from '../../base/notices'
import { clearPendingHudSession } from '../../base/pending-session'
import { advanceSessionLifecycle, isSessionTokenCurrent } from '../../base/session-lifecycle'
import { mainState } from '../../base/state'
import { clearActiveSession } from '../active-session'
import type { DictationServices } from '../collaborators'
import { interruptedDictation } from '../interrupted-dictation'
import { releaseActiveSystemAudioMute } from '../sound/system-audio-mute'
import { endAbandonedCapture } from '../start/abandoned-capture'
import { abortCurrentStart } from '../start/start-attempt'
import { forgetStartup, markStartupFailed } from '../start/startup-record'

/** A runtime program that hangs must not hold up whoever wants to sign out. */
const KEEPING_MS = 5_000

/** Ends the dictation without a result. Whoever asks while one is being cancelled waits for the same end. */
export function cancelSession(
  services: DictationServices,
  options: SessionCancelOptions = {},
): Promise<void> {
  mainState.cancelInFlight ??= cancelSessionNow(services, options).finally(() => {
    mainState.cancelInFlight = null
    mainState.cancelling = null
  })
  return mainState.cancelInFlight
}

async function cancelSessionNow(services: DictationServices, options: SessionCancelOptions): Promise<void> {
  const { activeSession, pendingHudSession, startSessionPromise } = mainState
  if (!activeSession && !pendingHudSession && !startSessionPromise) return
  abortCurrentStart()
  if (activeSession) return cancelCapture(services, activeSession, options)

  services.phoneMic.noteSessionCancelled()
  clearPendingHudSession()
  broadcastSessionSnapshot()
}

async function cancelCapture(
  services: DictationServices,
  { sessionId, stopQueued }: DictationSession,
  { keepsWords = false }: SessionCancelOptions,
): Promise<void> {
  const { runtime, telemetry, phoneMic, warm } = services
  // Who has stopped it wanted a text. Giving that up costs nobody what they said.
  const isTextDue = mainState.stopping || stopQueued
  const interrupted = keepsWords || isTextDue ? interruptedDictation() : null
  const kept = interrupted && {
    session: interrupted.session,
    // More of them may come until the microphone is closed.
    get spokenText() {
      return interruptedDictation()?.spokenText ?? interrupted.spokenText
    },
  }
  const token = advanceSessionLifecycle()
  phoneMic.noteSessionCancelled(sessionId)
  mainState.stopping = true
  mainState.cancelling = kept ? 'keeps-words' : 'gives-up'
  clearHudNotice()
  const notice = { message: mt('听写已取消'), category: 'generic', severity: 'transient' } as const
  if (kept && !keepsWords) showNoticeInHud({ kind: 'info', ...notice })
  // The next Escape belongs to the application in front again.
  broadcastSessionSnapshot()
  markStartupFailed(telemetry, mainState.startupTelemetry.get(sessionId), 'cancelled')
  forgetStartup(sessionId)
  const mute = mainState.activeSystemAudioMute
  const ending: Promise<unknown> = kept
    ? endsWithin(KEEPING_MS, endAbandonedCapture(services, kept, notice))
    : runtime.cancelSession(sessionId)
  await ending.catch(error => console.error('[nuv] cancelSession error', error))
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
  warm.dictationEnded()
  broadcastSessionSnapshot()
}
