import type { Power } from '#desktop/contract'
import { isDemoModeActive } from '../../base/demo-state'
import type { Feature } from '../../base/feature'
import { WarmSessionManager } from './manager'
import type { WarmServices } from './prewarm-pass'

/** The next dictation finds its speech session made. */
export function createWarmSessions(
  services: WarmServices,
  power: Pick<Power, 'on'>,
): { feature: Feature; warm: WarmSessionManager } {
  const warm = new WarmSessionManager(services)
  let stopListening = () => {}
  /** What stands ready is of no use to another user, or to another run of the runtime program. */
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
