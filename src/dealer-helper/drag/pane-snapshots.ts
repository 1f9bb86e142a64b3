// While panes are dragged, a screenshot replaces each site: the views of sites can't follow the pointer
// smoothly, and would cover the dragged pane.
import { Buffer } from 'node:buffer'
import type { WebPage } from '#desktop/contract'
import type { DealerSourceId } from '#shared/settings/vocabulary'
import { endsWithin } from '../../main/base/ends-within'
import { sendEventToPage } from '../../main/base/requests'
import { applyPaneBounds } from '../panes/pane-bounds'
import { focusActivePane } from '../panes/pane-focus'
import type { DealerPaneGroup, PaneSnapshot } from '../panes/pane-group'
import type { DealerWindowManager } from '../workspace/window-manager'

const FRESH_MS = 1000
const REFRESH_DELAY_MS = 600
/** Time limit for a screenshot. A site that hangs never delivers one. */
const CAPTURE_LIMIT_MS = 1000
/** Time limit for the workspace's page or a site to paint. */
const DRAW_LIMIT_MS = 500
const JPEG_QUALITY = 70

/**
 * Takes screenshots of all visible sites that have no fresh one. Called when the pointer reaches a pane's
 * header and when it is pressed there, since a drag may begin.
 */
export function dragPrepare(manager: DealerWindowManager, sourceId: DealerSourceId): void {
  if (!manager.findBySourceId(sourceId)) return
  for (const group of manager.groups) {
    if (!group.dragHidden && !hasFreshDragSnapshot(group)) void refreshSnapshotForGroup(manager, group)
  }
}

/** Takes a new screenshot of a site a moment after the last call, when its page has settled. */
export function scheduleSnapshotRefresh(manager: DealerWindowManager, group: DealerPaneGroup): void {
  if (group.snapshotRefreshTimer) clearTimeout(group.snapshotRefreshTimer)
  group.snapshotRefreshTimer = setTimeout(() => {
    group.snapshotRefreshTimer = null
    if (!group.dragHidden) void refreshSnapshotForGroup(manager, group)
  }, REFRESH_DELAY_MS)
}

export function beginDragFreeze(manager: DealerWindowManager): void {
  manager.drag.freezeGeneration += 1
  for (const group of manager.groups.filter(({ visible }) => visible)) void freeze(manager, group)
}

async function freeze(manager: DealerWindowManager, group: DealerPaneGroup): Promise<void> {
  const { freezeGeneration } = manager.drag
  group.dragHidden = true
  broadcastDealerPaneSnapshot(manager, group.sourceId, group.cachedSnapshot)
  if (!hasFreshDragSnapshot(group)) await refreshSnapshotForGroup(manager, group)
  setTimeout(() => {
    if (freezeGeneration === manager.drag.freezeGeneration) group.pageView.hide()
  }, DRAW_LIMIT_MS)
}

/**
 * Shows the sites again after a drag, once the workspace's page has confirmed that it has painted the panes
 * in their places, or after DRAW_LIMIT_MS without an answer. Sites shown earlier would stand beside their
 * frames.
 */
export function endDragFreezeOncePainted(manager: DealerWindowManager): void {
  const { settleHandoffToken } = manager
  setTimeout(() => acknowledgeShellSettledPaint(manager, settleHandoffToken), DRAW_LIMIT_MS)
}

/**
 * Shows the sites again after a drag. Called when the workspace's page has painted all panes in place, or
 * hasn't answered within DRAW_LIMIT_MS.
 */
export function acknowledgeShellSettledPaint(manager: DealerWindowManager, token: number): void {
  const isWaitedFor = token === manager.settleHandoffToken && manager.groups.some(group => group.dragHidden)
  if (!isWaitedFor || manager.draggingSourceId || manager.liftedSourceId) return
  endDragFreeze(manager)
  manager.emitDidChange()
}

export function endDragFreeze(manager: DealerWindowManager): void {
  manager.drag.freezeGeneration += 1
  const frozen = manager.groups.filter(group => group.dragHidden)
  for (const group of frozen) group.dragHidden = false
  for (const group of manager.groups) applyPaneBounds(manager, group)
  focusActivePane(manager)
  for (const group of frozen) void dropPictureOnceCovered(manager, group)
}

/**
 * Removes the screenshot once the site has painted, or after DRAW_LIMIT_MS. Until the site has painted, the
 * pane would be empty without it.
 */
async function dropPictureOnceCovered(manager: DealerWindowManager, group: DealerPaneGroup): Promise<void> {
  const { freezeGeneration } = manager.drag
  await endsWithin(DRAW_LIMIT_MS, group.pageView.page.drawn()).catch(() => {})
  if (freezeGeneration === manager.drag.freezeGeneration) {
    broadcastDealerPaneSnapshot(manager, group.sourceId, null)
  }
}

/** Sends a screenshot to the workspace's page, which shows it in place of the site. `null` removes it. */
export function broadcastDealerPaneSnapshot(
  { shellWindow }: DealerWindowManager,
  sourceId: DealerSourceId,
  picture: PaneSnapshot | null,
): void {
  if (!shellWindow) return
  const { dataUrl = null, token = null } = picture ?? {}
  sendEventToPage(shellWindow.page, 'dealerPaneSnapshot', { sourceId, dataUrl, token })
}

/** Hides a site once the workspace's page has painted its screenshot. */
export function markPaneSnapshotPainted(
  manager: DealerWindowManager,
  sourceId: DealerSourceId,
  token: number,
): void {
  const group = manager.findBySourceId(sourceId)
  if (!group?.dragHidden || group.cachedSnapshot?.token !== token) return
  // Don't hide the site while a newer screenshot is being taken: a hidden site can't deliver one.
  if (!manager.drag.captures.has(group)) group.pageView.hide()
}

/** Takes a new screenshot of a site. Resolves when it is stored or has failed. */
async function refreshSnapshotForGroup(manager: DealerWindowManager, group: DealerPaneGroup): Promise<void> {
  const { captures } = manager.drag
  if (!group.visible) return
  // If a screenshot is already being taken, wait for that one.
  const capture = captures.get(group) ?? capturePane(manager, group).finally(() => captures.delete(group))
  captures.set(group, capture)
  await capture
}

async function capturePane(manager: DealerWindowManager, group: DealerPaneGroup): Promise<void> {
  const dataUrl = await pictureOf(group.pageView.page)
  if (!dataUrl || !manager.groups.includes(group)) return
  manager.drag.lastSnapshotToken += 1
  group.cachedSnapshot = { dataUrl, capturedAt: Date.now(), token: manager.drag.lastSnapshotToken }
  if (group.dragHidden) broadcastDealerPaneSnapshot(manager, group.sourceId, group.cachedSnapshot)
}

async function pictureOf(page: WebPage): Promise<string | null> {
  if (page.isDestroyed()) return null
  try {
    const capture = page.capture(JPEG_QUALITY)
    const jpeg = (await endsWithin(CAPTURE_LIMIT_MS, capture)) ? await capture : []
    return jpeg.length ? `data:image/jpeg;base64,${Buffer.from(jpeg).toString('base64')}` : null
  } catch {
    return null
  }
}

function hasFreshDragSnapshot({ cachedSnapshot }: DealerPaneGroup): boolean {
  return !!cachedSnapshot && Date.now() - cachedSnapshot.capturedAt < FRESH_MS
}
