// The capsule: a small window with the user's notes that a hotkey opens above any application. Users know it
// as the quick notes.
import type { AppWindow } from '#desktop/contract'
import type { Feature } from '../base/feature'
import { mainState } from '../base/state'
import type { RuntimeClient } from '../runtime/client'
import type { CapsuleTransitionRecord } from '../telemetry/capsule-fields'
import { CapsuleWindow } from './capsule-window'
import { capsuleDragging } from './drag'
import type { CapsuleDragServices } from './drag/capsule-drag'
import { CapsuleHost } from './host'
import { capsuleRequests } from './requests'
import { CapsuleSnapshots } from './snapshot'

/**
 * The capsule's window is created this long after a start or sign-in. All pages freeze while the browser
 * opens a window, and at first the user is waiting for the main window.
 */
const PREPARED_AFTER_MS = 3_000

interface CapsuleServices {
  runtime: RuntimeClient
  telemetry: { trackCapsuleTransition(record: CapsuleTransitionRecord): void }
  showMainWindow(window: AppWindow | null): boolean
  pasteIntoSite: CapsuleDragServices['pasteIntoSite']
}

export function createCapsule({ runtime, telemetry, showMainWindow, pasteIntoSite }: CapsuleServices): {
  host: CapsuleHost
  feature: Feature
} {
  const host: CapsuleHost = new CapsuleHost({
    runtime,
    trackCapsuleTransition: record => telemetry.trackCapsuleTransition(record),
    prepareWindow: () => window.prepare(),
  })
  const window = new CapsuleWindow(host)
  const snapshots = new CapsuleSnapshots(host)
  const { requests, messages } = capsuleRequests({ host, snapshots, runtime, showMainWindow })
  const drag = capsuleDragging({ host, runtime, pasteIntoSite })
  let preparation: NodeJS.Timeout | undefined
  const prepareLater = () => {
    clearTimeout(preparation)
    preparation = setTimeout(() => {
      if (mainState.lastBroadcastedSnapshot?.auth.status === 'authenticated') void window.prepare()
    }, PREPARED_AFTER_MS).unref()
  }
  return {
    host,
    feature: {
      name: 'capsule',
      requests: { ...requests, ...drag.requests },
      messages,
      blocking: drag.blocking,
      afterWindows: prepareLater,
      signedIn: prepareLater,
      displaysChanged: () => host.layoutCapsuleWindow(),
      snapshotSent: snapshot => snapshots.sendCapsuleSnapshot(snapshot),
      signedOut: () => host.closeCapsule(),
      stop() {
        clearTimeout(preparation)
        return drag.stop()
      },
    },
  }
}
