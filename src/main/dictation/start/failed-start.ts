import type { ClassifiedError } from '#shared/errors/classify'
import { broadcastSessionSnapshot } from '../../base/host'
import { showNoticeInHud } from '../../base/notices'
import { clearPendingHudSession } from '../../base/pending-session'
import { isSessionSuperseded } from '../../base/session-lifecycle'
import { mainState } from '../../base/state'
import { clearActiveSession } from '../active-session'
import type { DictationServices } from '../collaborators'
import { releaseActiveSystemAudioMute } from '../sound/system-audio-mute'
import { discardCapture, endAbandonedCapture } from './abandoned-capture'
import type { StartAttempt } from './start-attempt'
import { mapRecordingStartError, StartRefusedError } from './start-errors'
import { forgetStartup, markStartupFailed } from './startup-record'

/** Nothing of the start survives. What a newer dictation has begun meanwhile is left alone. */
export async function cleanUpFailedStart(
  services: DictationServices,
  attempt: StartAttempt,
  error: Error,
): Promise<void> {
  attempt.abort(error)
  await releaseActiveSystemAudioMute(await attempt.pendingMute).catch(reason =>
    console.warn('[nuv] dispose mute after start failure', reason),
  )
  if (!attempt.isLatest) return

  const { startup } = attempt
  markStartupFailed(services.telemetry, startup, startup.runtimeStartCalledAt ? 'runtime' : 'unknown')
  forgetStartup(startup.sessionId)
  clearPendingHudSession()
  if (!isSessionSuperseded(error)) {
    const notice = mapRecordingStartError(error)
    endActiveSession(services, startup.sessionId, error, notice)
    if (!mainState.hudNotice) showNoticeInHud({ kind: 'error', ...notice })
  }
  broadcastSessionSnapshot()

  if (!attempt.hasClaimedWarmSession) return
  services.warm.clearWarmRebuildDeadline()
  void services.warm.triggerWarmRefresh()
}

function endActiveSession(
  services: DictationServices,
  sessionId: string,
  error: Error,
  notice: ClassifiedError,
): void {
  const { activeSession } = mainState
  if (activeSession?.sessionId !== sessionId) return
  const ending =
    error instanceof StartRefusedError
      ? discardCapture(services, sessionId)
      : endAbandonedCapture(services, { session: activeSession, spokenText: '' }, notice)
  ending.catch(reason => console.warn('[nuv] cancel runtime session after start failure failed', reason))
  clearActiveSession()
}
