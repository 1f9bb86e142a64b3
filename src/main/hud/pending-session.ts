import type { DictationSession, SessionPurpose } from '#shared/dictation/records'
import { broadcastSessionSnapshot } from '../base/host'
import { clearHudNotice } from '../base/notices'
import { platformName } from '../base/platform'
import { mainState } from '../base/state'
import { showHud } from './hud-window'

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
  mainState.queuedPendingStopTrigger = null
  broadcastSessionSnapshot()
  showHud()
}
