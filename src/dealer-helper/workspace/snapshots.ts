// What the application tells the pages of the workspace.
import type { Page } from '#desktop/contract'
import { EVENT_CHANNELS } from '#shared/ipc/channels'
import type { AppSnapshot } from '#shared/snapshot/records'
import { sendEvent } from '../../main/base/requests'
import { sendToWebContents } from '../../main/base/send-to-page'
import { encodeSnapshotFor } from '../../main/base/snapshot-encoders'
import { syncPaneViewBackgroundColors } from './theme'
import type { DealerWindowManager } from './window-manager'

export function sendSnapshot(manager: DealerWindowManager, snapshot: AppSnapshot): void {
  manager.latestSnapshot = snapshot
  syncPaneViewBackgroundColors(manager)
  for (const resolve of manager.snapshotResolvers.splice(0)) resolve(snapshot)
  const { shellWindow, shellLoaded, overlayView } = manager
  if (shellWindow && shellLoaded) sendSnapshotToPage(shellWindow.page, snapshot)
  if (overlayView) sendSnapshotToPage(overlayView.page, snapshot)
}

export function sendSnapshotToPage(page: Page, snapshot: AppSnapshot): void {
  if (page.isDestroyed()) return
  const { snapshot: channel } = EVENT_CHANNELS
  sendToWebContents(page, channel, encodeSnapshotFor(page, channel, snapshot))
}

/** For a page that asks; waits for the first one. */
export async function awaitLatestSnapshot(manager: DealerWindowManager): Promise<AppSnapshot> {
  return manager.latestSnapshot ?? new Promise(resolve => manager.snapshotResolvers.push(resolve))
}

export function sendToast({ shellWindow }: DealerWindowManager, message: string): void {
  sendEvent(shellWindow, 'toast', message)
}
