// What the user sees of a dictation while it starts. The real session takes its place as soon as the microphone is open.
import type { DictationSession, SessionPurpose } from '#shared/dictation/records'
import { broadcastSessionSnapshot } from './host'
import { clearHudNotice } from './notices'
import { platformName } from './platform'
import { forgetQueuedStop } from './session-lifecycle'
import { mainState } from './state'

/** Shows the user that the key was heard, before anything that takes time has begun. */
export function beginPendingHudSession(
  purpose: SessionPurpose,
  { audioSource, action = 'insert' }: Partial<Pick<DictationSession, 'audioSource' | 'action'>> = {},
): void {
  const now = new Date()
  const target = mainState.lastBroadcastedSnapshot?.target ?? mainState.activeTarget
  mainState.hudDismissedSessionId = null
  clearHudNotice()
  mainState.pendingHudSession = {
    captureBinding: 'pending',
    sessionId: `pending-${now.getTime()}`,
    startedAt: now.toISOString(),
    platform: platformName(),
    targetApp: target?.processName ?? 'Unknown App',
    audioDeviceId: 'pending',
    mode: 'both',
    trigger: 'click',
    state: 'starting',
    purpose,
    action,
    ...(audioSource && { audioSource }),
  }
  broadcastSessionSnapshot()
}

export function updatePendingHudSession(changes: Partial<DictationSession>): void {
  const { pendingHudSession } = mainState
  if (pendingHudSession) mainState.pendingHudSession = { ...pendingHudSession, ...changes }
}

/** The real session is there. A stop that was asked for meanwhile is still to come. */
export function replacePendingHudSession(session: DictationSession): void {
  mainState.activeSession = session
  mainState.pendingHudSession = null
}

/** The start came to nothing, and there is nothing left to stop. The caller broadcasts. */
export function clearPendingHudSession(): void {
  mainState.pendingHudSession = null
  forgetQueuedStop()
}

/** A start that is long over may have left its session behind. */
export function clearLeftPendingHudSession(): void {
  const { pendingHudSession, startSessionPromise, activeSession } = mainState
  if (pendingHudSession && !startSessionPromise && !activeSession) clearPendingHudSession()
}
