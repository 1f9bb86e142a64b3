// While panes are dragged, a picture of each site stands in for it: windows of sites can't follow the pointer smoothly,
// and would cover the pane that is dragged.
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
/** A site that hangs never gives one. */
const CAPTURE_LIMIT_MS = 1000
/** Neither a page nor a site is waited for any longer. */
const DRAW_LIMIT_MS = 500
const JPEG_QUALITY = 70

/** A drag may begin: it should find fresh pictures. */
export function dragPrepare(manager: DealerWindowManager, sourceId: DealerSourceId): void {
  if (!manager.findBySourceId(sourceId)) return
  for (const group of manager.groups) {
    if (!group.dragHidden && !hasFreshDragSnapshot(group)) void refreshSnapshotForGroup(manager, group)
  }
}

/** Once the page has settled. */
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

/** A site that came back earlier would stand beside its frame. A page that says nothing isn't waited for. */
export function endDragFreezeOncePainted(manager: DealerWindowManager): void {
  const { settleHandoffToken } = manager
  setTimeout(() => acknowledgeShellSettledPaint(manager, settleHandoffToken), DRAW_LIMIT_MS)
}

/** The workspace's page shows all panes in their places. */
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

/** Without its picture a pane would be empty until its site has drawn itself. */
async function dropPictureOnceCovered(manager: DealerWindowManager, group: DealerPaneGroup): Promise<void> {
  const { freezeGeneration } = manager.drag
  await endsWithin(DRAW_LIMIT_MS, group.pageView.page.drawn()).catch(() => {})
  if (freezeGeneration === manager.drag.freezeGeneration) {
    broadcastDealerPaneSnapshot(manager, group.sourceId, null)
  }
}

/** Null drops the picture that the workspace's page holds. */
export function broadcastDealerPaneSnapshot(
  { shellWindow }: DealerWindowManager,
  sourceId: DealerSourceId,
  picture: PaneSnapshot | null,
): void {
  if (!shellWindow) return
  const { dataUrl = null, token = null } = picture ?? {}
  sendEventToPage(shellWindow.page, 'dealerPaneSnapshot', { sourceId, dataUrl, token })
}

/** The workspace's page shows this picture, so that nobody misses the site itself. */
export function markPaneSnapshotPainted(
  manager: DealerWindowManager,
  sourceId: DealerSourceId,
  token: number,
): void {
  const group = manager.findBySourceId(sourceId)
  if (!group?.dragHidden || group.cachedSnapshot?.token !== token) return
  // Out of sight it would never give the newer picture that it has been asked for.
  if (!manager.drag.captures.has(group)) group.pageView.hide()
}

/** Settles when there is nothing more to wait for, whether the site has given a picture or not. */
async function refreshSnapshotForGroup(manager: DealerWindowManager, group: DealerPaneGroup): Promise<void> {
  const { captures } = manager.drag
  if (!group.visible) return
  // Whoever wants a picture is content with the one that is on its way.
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
