// The user stops before the dictation has really begun: the microphone closes at once, and the session is stopped
// as soon as the back end is ready for it.

import type { SessionTrigger } from '#shared/dictation/records'
import type { SessionStopOptions } from '../../base/dictation-records'
import { broadcastSessionSnapshot, stopSession } from '../../base/host'
import { clearLeftPendingHudSession } from '../../base/pending-session'
import { isSessionTokenCurrent, queuePendingStop, takeQueuedStop } from '../../base/session-lifecycle'
import { mainState, type QueuedStop } from '../../base/state'
import type { DictationServices } from '../collaborators'
import { playRecordingCue } from '../sound/recording-cues'
import { releaseCaptureEarly } from '../sound/release-capture'

/** Its end cue has sounded, and it must not mute the computer any more. */
export function isCaptureReleasedEarly(sessionId: string): boolean {
  return mainState.earlyReleasedSessionId === sessionId
}

/** The first question of every stop. True when the session can't be stopped yet, but will be. */
export function queueStopDuringStart(trigger: SessionTrigger, options?: SessionStopOptions): boolean {
  const { activeSession } = mainState
  if (activeSession) {
    if (activeSession.state !== 'starting') return false
    queuePendingStop(trigger, 'session-starting', options)
    return true
  }
  clearLeftPendingHudSession()
  if (!mainState.pendingHudSession) return false
  queuePendingStop(trigger, 'ipc-stop', options)
  return true
}

/** Whenever a stop is queued, and once more when there is a microphone to close. */
export async function releaseCaptureForQueuedStop({ runtime, settings }: DictationServices): Promise<void> {
  const { activeSession, queuedPendingStopTrigger, sessionLifecycleToken } = mainState
  if (activeSession?.state !== 'starting' || !queuedPendingStopTrigger) return
  const { sessionId } = activeSession
  if (isCaptureReleasedEarly(sessionId)) return

  mainState.earlyReleasedSessionId = sessionId
  mainState.activeSession = { ...activeSession, stopQueued: true }
  broadcastSessionSnapshot()
  try {
    const { stopped, restored } = releaseCaptureEarly(runtime, sessionId)
    if (!(await stopped)) {
      if (isCaptureReleasedEarly(sessionId)) mainState.earlyReleasedSessionId = null
      return
    }
    await restored
    const { recordingSoundEnabled } = await settings.read()
    const enabled = recordingSoundEnabled && isSessionTokenCurrent(sessionLifecycleToken)
    await playRecordingCue('end', { enabled, window: mainState.mainWindow })
  } catch (error) {
    console.warn('[nuv] early capture release for queued stop failed', error)
  }
}

/** The back end is ready for it. False when nobody has asked for this dictation to stop. */
export function runQueuedStop(sessionId: string): boolean {
  const stop = takeQueuedStop()
  if (!stop) return false
  if (!isStopOf(stop, sessionId)) {
    const { sessionLifecycleToken: currentToken } = mainState
    console.warn('[nuv] queued stop dropped', { ...stop, sessionId, currentToken })
    return false
  }
  const { trigger, source, queuedAt, returnFocusAfterCommit } = stop
  console.info('[nuv] queued stop consumed', { trigger, source, sessionId, queuedMs: Date.now() - queuedAt })
  stopSession(trigger, { returnFocusAfterCommit }).catch(error =>
    console.error('[nuv] queued stopSession error', error),
  )
  return true
}

function isStopOf(stop: QueuedStop, sessionId: string): boolean {
  const isOfSession = stop.activeSessionId === null || stop.activeSessionId === sessionId
  return isOfSession && isSessionTokenCurrent(stop.lifecycleToken)
}
