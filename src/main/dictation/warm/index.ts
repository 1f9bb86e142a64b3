import type { Power } from '#desktop/contract'
import { isDemoModeActive } from '../../base/demo-state'
import type { Feature } from '../../base/feature'
import { WarmSessionManager } from './manager'
import type { WarmServices } from './prewarm-pass'

/** Creates the feature that prepares a speech session for the next dictation. */
export function createWarmSessions(
  services: WarmServices,
  power: Pick<Power, 'on'>,
): { feature: Feature; warm: WarmSessionManager } {
  const warm = new WarmSessionManager(services)
  let stopListening = () => {}
  /** Replaces the prepared session, which can't be used by another user or by a restarted runtime program. */
  const startAnew = () => {
    warm.dropWarmSession()
    warm.startWarmSessionManager()
  }
  return {
    warm,
    feature: {
      name: 'warm speech sessions',
      start() {
        stopListening = warm.pause.installPowerListeners(power)
      },
      runtimeReady: startAnew,
      signedIn: startAnew,
      signedOut: () => warm.stopWarmSessionManager(),
      demoModeChanged: () =>
        isDemoModeActive() ? warm.stopWarmSessionManager() : warm.startWarmSessionManager(),
      online: () => warm.reconnectAsrChannelIfUp(),
      windowFocused: () => warm.pause.noteUserActivity(),
      stop() {
        stopListening()
        warm.stopWarmSessionManager()
      },
    },
  }
}
