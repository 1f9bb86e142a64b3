import type { Display, Rectangle } from '#desktop/contract'

export const CAPSULE_WIDTH = 338
/** Height of the capsule's content until its page has reported the real one. */
export const CAPSULE_DEFAULT_CONTENT_HEIGHT = 360
export const CAPSULE_MAX_CONTENT_HEIGHT = 4096

const GAP_BESIDE = 8
/** Smallest distance of the panel from the top and the bottom of the work area. */
const GAP = 12
const MIN_HEIGHT = 140

/**
 * Returns where the panel opens: at the right edge of the work area, vertically centred. An open panel keeps
 * its `top` while there is room below, so that notes don't move under the user's pointer when the list
 * becomes longer or shorter.
 */
export function capsuleWindowBounds(
  { workArea, scaleFactor }: Pick<Display, 'workArea' | 'scaleFactor'>,
  contentHeight: number,
  top?: number,
): Rectangle {
  const height = Math.min(Math.max(contentHeight, MIN_HEIGHT), workArea.height - 2 * GAP)
  const highest = workArea.y + GAP
  const lowest = workArea.y + workArea.height - GAP - height
  const right = workArea.x + workArea.width - GAP_BESIDE
  const y = top === undefined ? Math.round((highest + lowest) / 2) : Math.min(Math.max(top, highest), lowest)
  return onWholePixels({ x: right - CAPSULE_WIDTH, y, width: CAPSULE_WIDTH, height }, scaleFactor)
}

/**
 * Moves the edges of the window to whole pixels of the display. Between two pixels, as at a scale of 1.25,
 * the page would be larger than its visible part, and the border of the panel would be cut off.
 */
function onWholePixels({ x, y, width, height }: Rectangle, scaleFactor: number): Rectangle {
  const step = [1, 2, 4].find(length => Number.isInteger(length * scaleFactor)) ?? 1
  const down = (length: number) => Math.floor(length / step) * step
  const up = (length: number) => Math.ceil(length / step) * step
  return { x: down(x), y: down(y), width: up(width), height: up(height) }
}
