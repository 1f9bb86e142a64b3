import type { View } from '#desktop/contract'
import type { DealerWindowManager } from '../workspace/window-manager'

/**
 * Sites in their order, the dragged one above them, the overlay above all. While pictures stand in for the sites nothing
 * moves, unless it is forced.
 */
export function syncPaneViewStack(manager: DealerWindowManager, force = false): void {
  if (!force && manager.isNativeViewFreezeActive()) return
  const lifted = manager.findBySourceId(manager.draggingSourceId ?? manager.liftedSourceId)
  for (const group of manager.groups) raise(manager, group.pageView)
  if (lifted) raise(manager, lifted.pageView)
  ensureOverlayOnTop(manager)
}

export function ensureOverlayOnTop(manager: DealerWindowManager): void {
  if (manager.overlayView) raise(manager, manager.overlayView)
}

function raise(manager: DealerWindowManager, view: View): void {
  if (view.page.isDestroyed()) return
  view.moveToTop()
  manager.nativeOpCounters.nativeRestacks += 1
}
