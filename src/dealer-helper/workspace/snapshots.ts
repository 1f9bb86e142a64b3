// Passes the application's snapshots on to the pages of the workspace.
import type { Page } from '#desktop/contract'
import { EVENT_CHANNELS } from '#shared/ipc/channels'
import { stampSnapshotRevision } from '#shared/snapshot/envelope'
import type { AppSnapshot } from '#shared/snapshot/records'
import type { SnapshotEnvelope } from '#shared/snapshot/schema'
import { getDesktop } from '../../main/base/desktop'
import { sendEvent } from '../../main/base/requests'
import { sendToWebContents } from '../../main/base/send-to-page'
import { encodeSnapshotFor } from '../../main/base/snapshot-encoders'
import { paneAdblock } from '../content-blocking/pane-adblock'
import { takeLoadedOverlay } from '../overlay/overlay'
import { syncPaneViewBackgroundColors } from './theme'
import type { DealerWindowManager } from './window-manager'

export function sendSnapshot(manager: DealerWindowManager, snapshot: AppSnapshot): void {
  manager.latestSnapshot = snapshot
  const { theme, dealerAdblockEnabled: enabled, dealerAdblockLists: lists } = snapshot.settings
  // Apply the user's theme to all pages: sites that have a dark style follow it.
  getDesktop().theme.setSource(theme)
  paneAdblock.applyConfig({ enabled, lists })
  syncPaneViewBackgroundColors(manager)
  for (const resolve of manager.snapshotResolvers.splice(0)) resolve(snapshot)
  sendSnapshotToShell(manager)
  if (manager.overlayView) sendSnapshotToPage(manager, manager.overlayView.page, snapshot)
}

export function sendSnapshotToShell(manager: DealerWindowManager): void {
  const { shellWindow, shellLoaded, latestSnapshot } = manager
  if (shellWindow && shellLoaded && latestSnapshot)
    sendSnapshotToPage(manager, shellWindow.page, latestSnapshot)
}

function sendSnapshotToPage(manager: DealerWindowManager, page: Page, snapshot: AppSnapshot): void {
  if (page.isDestroyed()) return
  const { snapshot: channel } = EVENT_CHANNELS
  sendToWebContents(page, channel, encodeSnapshotFor(page, channel, asOfNow(manager, snapshot)))
}

/** Answers a page that asks for the snapshot. `held` is the revision that the page has already. */
export async function answerWithSnapshot(
  manager: DealerWindowManager,
  page: Page,
  held = 0,
): Promise<SnapshotEnvelope> {
  // A page asks for the snapshot once it listens for messages, so the overlay can get its state now.
  if (page === manager.overlayView?.page) takeLoadedOverlay(manager)
  const snapshot = asOfNow(manager, await awaitLatestSnapshot(manager))
  return encodeSnapshotFor(page, EVENT_CHANNELS.snapshot, snapshot, { held })
}

/**
 * Adds the current state of the workspace to a snapshot. The application's copy of it came from the helper
 * and may be outdated. The snapshot also gets a new revision: pages ignore a revision that isn't higher, even
 * if they have missed that snapshot.
 */
const asOfNow = (manager: DealerWindowManager, snapshot: AppSnapshot) =>
  stampSnapshotRevision({ ...snapshot, dealer: manager.getState() })

/** Resolves to the latest snapshot, or to the first one when it arrives. */
export async function awaitLatestSnapshot(manager: DealerWindowManager): Promise<AppSnapshot> {
  return manager.latestSnapshot ?? new Promise(resolve => manager.snapshotResolvers.push(resolve))
}

export function sendToast({ shellWindow }: DealerWindowManager, message: string): void {
  sendEvent(shellWindow, 'toast', message)
}
