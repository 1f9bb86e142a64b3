import type { Rectangle } from '#shared/geometry'
import { syncPaneNoticeFor } from '../overlay/pane-notices'
import { resolveWorkspaceDisplayScaleFactor } from '../workspace/display'
import { WORKSPACE_LAYOUT_METRICS } from '../workspace/layout'
import { relativeRect, sameRect } from '../workspace/rects'
import type { DealerWindowManager } from '../workspace/window-manager'
import type { DealerPaneGroup } from './pane-group'

/**
 * Moves the site's view to where its pane is now, unless a screenshot replaces the site. Hides the view if
 * the pane is hidden.
 */
export function applyPaneBounds(manager: DealerWindowManager, group: DealerPaneGroup): void {
  const { pageView, sourceId } = group
  const bounds = pageBoundsOf(manager, group)
  if (!bounds) {
    pageView.hide()
  } else {
    if (group.dragHidden) return
    if (!sameRect(bounds, group.lastAppliedPageBounds)) {
      pageView.setBounds(bounds)
      manager.nativeOpCounters.pageBoundsWrites += 1
      group.lastAppliedPageBounds = bounds
    }
    pageView.show()
  }
  syncPaneNoticeFor(manager, sourceId)
}

/** Returns a site's place within the workspace's window. `null` while its pane is hidden or has no place. */
function pageBoundsOf(manager: DealerWindowManager, group: DealerPaneGroup): Rectangle | null {
  const { layout } = manager
  const { currentFrameBounds, visible } = group
  if (!layout || !currentFrameBounds || !visible) return null
  const frame = relativeRect(currentFrameBounds, layout.bounds)
  return snapRectToDevicePixels(pageViewportOf(frame), resolveWorkspaceDisplayScaleFactor(manager))
}

/** Returns the part of a pane below its header, where the site is shown. */
export function pageViewportOf({ x, y, width, height }: Rectangle): Rectangle {
  const { paneHeaderHeight } = WORKSPACE_LAYOUT_METRICS
  return {
    x,
    y: y + paneHeaderHeight,
    width: Math.max(1, width),
    height: Math.max(1, height - paneHeaderHeight),
  }
}

/** Aligns a rectangle with the pixels of the display. A site placed between two pixels would look blurred. */
export function snapRectToDevicePixels({ x, y, width, height }: Rectangle, scale: number): Rectangle {
  const snap = (edge: number) => Math.round(edge * scale) / scale
  const left = snap(x)
  const top = snap(y)
  return {
    x: left,
    y: top,
    width: Math.max(0, snap(x + width) - left),
    height: Math.max(0, snap(y + height) - top),
  }
}
