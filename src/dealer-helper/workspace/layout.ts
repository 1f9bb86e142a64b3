// Computes where everything is in the workspace: sites side by side under a header, or one expanded site.
import type { Rectangle } from '#shared/geometry'
import type { DealerSourceId } from '#shared/settings/vocabulary'

/** Sizes and distances in the workspace, in pixels of the page. */
export const WORKSPACE_LAYOUT_METRICS = {
  headerHeight: 64,
  insetX: 24,
  insetTop: 16,
  insetBottom: 28,
  paneGap: 16,
  paneHeaderHeight: 36,
} as const

export interface PaneLayout {
  sourceId: DealerSourceId
  index: number
  frameBounds: Rectangle
  headerBounds: Rectangle
  contentBounds: Rectangle
}

/** Positions in the workspace, in screen coordinates. */
export interface WorkspaceLayout {
  bounds: Rectangle
  headerBounds: Rectangle
  contentBounds: Rectangle
  panes: PaneLayout[]
}

export function computeWorkspaceLayout(
  bounds: Rectangle,
  sourceIds: readonly DealerSourceId[],
  expandedSourceId: DealerSourceId | null,
): WorkspaceLayout {
  const { headerHeight, insetX, insetTop, insetBottom, paneGap } = WORKSPACE_LAYOUT_METRICS
  const contentBounds = withoutTop(bounds, headerHeight)
  const area = {
    x: contentBounds.x + insetX,
    y: contentBounds.y + insetTop,
    width: atLeastZero(contentBounds.width - 2 * insetX),
    height: atLeastZero(contentBounds.height - insetTop - insetBottom),
  }
  const placed = expandedSourceId ? sourceIds.filter(id => id === expandedSourceId) : sourceIds
  let free = atLeastZero(area.width - paneGap * (placed.length - 1))
  let { x } = area
  const panes = placed.map((sourceId, index) => {
    // Pixels that rounding leaves over go to the panes on the right.
    const width = Math.floor(free / (placed.length - index))
    const frame = { ...area, x, width }
    free -= width
    x += width + paneGap
    return paneLayoutFromFrame(sourceId, index, frame)
  })
  return { bounds: { ...bounds }, headerBounds: { ...bounds, height: headerHeight }, contentBounds, panes }
}

export function paneLayoutFromFrame(
  sourceId: DealerSourceId,
  index: number,
  frameBounds: Rectangle,
): PaneLayout {
  const { paneHeaderHeight } = WORKSPACE_LAYOUT_METRICS
  return {
    sourceId,
    index,
    frameBounds: { ...frameBounds },
    headerBounds: { ...frameBounds, height: paneHeaderHeight },
    contentBounds: withoutTop(frameBounds, paneHeaderHeight),
  }
}

function withoutTop({ x, y, width, height }: Rectangle, top: number): Rectangle {
  return { x, y: y + top, width, height: atLeastZero(height - top) }
}

const atLeastZero = (length: number) => Math.max(0, length)
