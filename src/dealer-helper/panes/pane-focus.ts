// Which site the user works with: it has the ring around it and gets the keys. Keys of the workspace that name no site mean
// this one.
import type { DealerSourceId } from '#shared/settings/vocabulary'
import type { DealerWindowManager } from '../workspace/window-manager'

export function setActivePane(manager: DealerWindowManager, sourceId: DealerSourceId): void {
  markActivePane(manager, sourceId)
  focusActivePane(manager)
}

/** For a site that has the keys already, or is not to get them yet. */
export function markActivePane(manager: DealerWindowManager, sourceId: DealerSourceId | null): void {
  if (manager.activeSourceId === sourceId) return
  manager.activeSourceId = sourceId
  manager.emitDidChange()
}

/** The headers, for whoever works without a mouse. Then no site has the ring. */
export function focusWorkspacePage(manager: DealerWindowManager): void {
  markActivePane(manager, null)
  manager.shellWindow?.focusPage()
}

export function focusActivePane(manager: DealerWindowManager): void {
  const group = manager.findBySourceId(manager.activeSourceId) ?? manager.groups[0]
  if (group && !group.pageView.page.isDestroyed()) group.pageView.page.focus()
}
