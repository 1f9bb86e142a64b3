// Rectangles above the sites, in coordinates of the workspace's window.
import type { Rectangle } from '#shared/geometry'
import type { DealerWindowManager } from '../workspace/window-manager'

/** How wide the ring around a lifted pane is. */
const DRAG_CHROME_OUTSET_PX = 2

export interface DragPresentationGeometry {
  /** The frame with its ring, as far as they are within the window. */
  overlayBounds: Rectangle
  visibleFrameBounds: Rectangle
  /** What is seen of the ring on each side. */
  insetTop: number
  insetRight: number
  insetBottom: number
  insetLeft: number
}

/** In whole pixels, and nowhere outside of the window. */
function clampOverlayRectToShell(manager: DealerWindowManager, rect: Rectangle): Rectangle {
  const { shellWindow } = manager
  if (!shellWindow || shellWindow.isDestroyed()) return rect
  const { width, height } = shellWindow.contentSize()
  const [x, right] = clampEdges(rect.x, rect.width, width)
  const [y, bottom] = clampEdges(rect.y, rect.height, height)
  return {
    x: Math.min(x, atLeastZero(width - 1)),
    y: Math.min(y, atLeastZero(height - 1)),
    width: atLeastZero(right - x),
    height: atLeastZero(bottom - y),
  }
}

/** Where a lifted pane is seen when it reaches past an edge of the window. */
export function buildDragPresentationGeometry(
  manager: DealerWindowManager,
  frame: Rectangle,
): DragPresentationGeometry {
  const ring = {
    x: frame.x - DRAG_CHROME_OUTSET_PX,
    y: frame.y - DRAG_CHROME_OUTSET_PX,
    width: frame.width + 2 * DRAG_CHROME_OUTSET_PX,
    height: frame.height + 2 * DRAG_CHROME_OUTSET_PX,
  }
  const overlayBounds = clampOverlayRectToShell(manager, ring)
  const { x, y, width, height } = overlayBounds
  const insetLeft = insetAfterCut(x - ring.x)
  const insetTop = insetAfterCut(y - ring.y)
  const insetRight = insetAfterCut(ring.x + ring.width - (x + width))
  const insetBottom = insetAfterCut(ring.y + ring.height - (y + height))
  return {
    overlayBounds,
    visibleFrameBounds: {
      x: x + insetLeft,
      y: y + insetTop,
      width: Math.max(1, width - insetLeft - insetRight),
      height: Math.max(1, height - insetTop - insetBottom),
    },
    insetTop,
    insetRight,
    insetBottom,
    insetLeft,
  }
}

const atLeastZero = (length: number) => Math.max(0, length)

function clampEdges(start: number, length: number, room: number): [number, number] {
  return [atLeastZero(Math.round(start)), Math.min(room, atLeastZero(Math.round(start + length)))]
}

const insetAfterCut = (cut: number) => atLeastZero(DRAG_CHROME_OUTSET_PX - atLeastZero(cut))
