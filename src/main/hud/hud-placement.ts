import type { Rectangle, Size } from '#desktop/contract'

const GAP_BELOW = 32

/** Centred near the bottom of the work area, and never outside of it. */
export function hudPlacementRect(workArea: Rectangle, size: Size): Rectangle {
  const width = Math.min(size.width, workArea.width)
  const height = Math.min(size.height, workArea.height)
  return {
    x: workArea.x + Math.round((workArea.width - width) / 2),
    y: Math.max(workArea.y, workArea.y + workArea.height - height - GAP_BELOW),
    width,
    height,
  }
}
