/*
 * Builds the table that maps developer request names to their handlers. Most entries pass the
 * request on to a probe, the replay or the update simulation, together with the shared services.
 * The few small ones act here directly, on the notes store, the capsule toast or the debug window.
 */
import type { AutomationRequests } from '#shared/dev/automation-requests'
import { broadcastSnapshot } from '../base/host'
import { mt } from '../base/language'
import type { RequestHandlers } from '../base/requests'
import { mainState } from '../base/state'
import { isWindowAlive } from '../base/windows/recovery'
import { showDropToast } from '../capsule/drag/capsule-drag'
import type { NotesStore } from '../database/stores'
import type { Updater } from '../updates/updater'
import { type AutomationServices, automationRequests } from './automation-requests'
import { type ConnectionProbeServices, probeConnection } from './connection-probe'
import { type PolishProbeServices, probePolishBackend, probePolishContext } from './polish-probe'
import { type ReplayServices, replayDebugAsr } from './replay'
import { updateSimulation } from './simulate-update'

/**
 * Combines the needs of the modules called here, so one object can be handed to each of them.
 */
export type DeveloperServices = ConnectionProbeServices &
  PolishProbeServices &
  ReplayServices &
  AutomationServices & {
    notes: Pick<NotesStore, 'seedWelcomeNote'>
    updater: Pick<Updater, 'getState' | 'replaceState'>
  }

export type DeveloperRequest =
  | keyof AutomationRequests
  | 'devReplayAsr'
  | 'devProbeWsConnect'
  | 'debugSimulateUpdate'
  | 'debugSeedWelcomeNote'
  | 'debugShowCapsuleDropToast'
  | 'debugProbePolishContext'
  | 'debugSendPolishContextProbe'
  | 'debugSetAlwaysOnTop'

/**
 * `Required` makes a missing handler a type error: a name added to `DeveloperRequest` needs an
 * entry here.
 */
export function developerRequests(
  services: DeveloperServices,
): Required<Pick<RequestHandlers, DeveloperRequest>> {
  // Created once per table, so successive `debugSimulateUpdate` requests go to the same function.
  const simulateUpdateState = updateSimulation(services.updater)
  return {
    ...automationRequests(services),
    // Needs the page, unlike the probes, because it reports each run there as it ends.
    devReplayAsr: (page, request) => replayDebugAsr(services, page, request),
    devProbeWsConnect: (_page, request) => probeConnection(services, request),
    debugProbePolishContext: (_page, request) => probePolishContext(services, request),
    debugSendPolishContextProbe: (_page, request) => probePolishBackend(services, request),
    debugSimulateUpdate: (_page, kind) => simulateUpdateState(kind),
    async debugSeedWelcomeNote() {
      // Awaited so that the snapshot is broadcast after seeding, and not at all if seeding fails.
      await services.notes.seedWelcomeNote()
      return broadcastSnapshot()
    },
    debugShowCapsuleDropToast: () => showDropToast(mt('未找到拖入目标')),
    debugSetAlwaysOnTop(_page, isOnTop) {
      const { debugWindow } = mainState
      if (!isWindowAlive(debugWindow)) return false
      debugWindow.setAlwaysOnTop(Boolean(isOnTop))
      // Answers with the state read back from the window, not with the requested value. A missing
      // argument counts as false, and without a live window the answer is false as well.
      return debugWindow.isAlwaysOnTop()
    },
  }
}
