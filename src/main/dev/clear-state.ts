import { isE2EMode, resetE2EHarness } from '../base/automation'
import { broadcastSnapshot } from '../base/host'
import { advanceSessionLifecycle } from '../base/session-lifecycle'
import { mainState } from '../base/state'
import { forgetDictation } from '../dictation/interruption/lifecycle-reset'
import { releaseActiveSystemAudioMute } from '../dictation/sound/system-audio-mute'
import type { WarmSessionManager } from '../dictation/warm/manager'
import { cancelDictation } from './dev-sessions'

/** As if nobody had dictated yet. The sound is back and the keys are free when it answers. */
export async function clearDictationState(
  warm: Pick<WarmSessionManager, 'stopWarmSessionManager'>,
): Promise<{ ok: true }> {
  await cancelDictation('clear-state')
  advanceSessionLifecycle()
  warm.stopWarmSessionManager()
  forgetDictation()
  Object.assign(mainState, {
    lastResult: null,
    retryablePolish: null,
    activeBackendSession: null,
    heardBeforeStop: null,
    sessionRejected: false,
    dictationKeyHeld: false,
  })
  await Promise.all([releaseActiveSystemAudioMute(), mainState.systemAudioRestoring]).catch(error =>
    console.warn('[nuv] __dev:clear-state could not restore the sound', error),
  )
  if (isE2EMode) resetE2EHarness()
  await broadcastSnapshot()
  return { ok: true }
}
