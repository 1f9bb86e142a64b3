// What the application tells the pages of the workspace.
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
  // Sites that know a dark style show it.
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

/** For a page that asks, with the revision that it has. */
export async function answerWithSnapshot(
  manager: DealerWindowManager,
  page: Page,
  held = 0,
): Promise<SnapshotEnvelope> {
  // A page asks once it listens.
  if (page === manager.overlayView?.page) takeLoadedOverlay(manager)
  const snapshot = asOfNow(manager, await awaitLatestSnapshot(manager))
  return encodeSnapshotFor(page, EVENT_CHANNELS.snapshot, snapshot, { held })
}

/**
 * What the application knows of the workspace it was told from here: by then sites may stand elsewhere. And a page takes
 * a snapshot for news only when its revision is higher, and may have missed the one that it asks for.
 */
const asOfNow = (manager: DealerWindowManager, snapshot: AppSnapshot) =>
  stampSnapshotRevision({ ...snapshot, dealer: manager.getState() })

/** Waits for the first one. */
export async function awaitLatestSnapshot(manager: DealerWindowManager): Promise<AppSnapshot> {
  return manager.latestSnapshot ?? new Promise(resolve => manager.snapshotResolvers.push(resolve))
}

export function sendToast({ shellWindow }: DealerWindowManager, message: string): void {
  sendEvent(shellWindow, 'toast', message)
}
