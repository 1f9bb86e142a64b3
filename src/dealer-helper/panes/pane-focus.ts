// The active site has a ring around it and gets the keyboard focus. Shortcuts pressed outside the sites apply
// to it.
import type { DealerSourceId } from '#shared/settings/vocabulary'
import type { DealerWindowManager } from '../workspace/window-manager'

export function setActivePane(manager: DealerWindowManager, sourceId: DealerSourceId): void {
  markActivePane(manager, sourceId)
  focusActivePane(manager)
}

/** Marks a site as active without moving the focus: it has the focus already, or shouldn't get it yet. */
export function markActivePane(manager: DealerWindowManager, sourceId: DealerSourceId | null): void {
  if (manager.activeSourceId === sourceId) return
  manager.activeSourceId = sourceId
  manager.emitDidChange()
}

/**
 * Moves the keyboard focus to the workspace's page, so that the pane headers can be used without a mouse. No
 * site is active then.
 */
export function focusWorkspacePage(manager: DealerWindowManager): void {
  markActivePane(manager, null)
  manager.shellWindow?.focusPage()
}

export function focusActivePane(manager: DealerWindowManager): void {
  const group = manager.findBySourceId(manager.activeSourceId) ?? manager.groups[0]
  if (group && !group.pageView.page.isDestroyed()) group.pageView.page.focus()
}
