import type { Display, Rectangle } from '#desktop/contract'

export const CAPSULE_WIDTH = 338
/** Until the page has said how high its content is. */
export const CAPSULE_DEFAULT_CONTENT_HEIGHT = 360
export const CAPSULE_MAX_CONTENT_HEIGHT = 4096

const GAP_BESIDE = 8
/** Above the panel and below it. */
const GAP = 12
const MIN_HEIGHT = 140

/**
 * At the right edge of the work area, in the middle of its height. An open panel has a top already, and keeps it while
 * there is room below: what the user points at must not move away when the list becomes longer or shorter.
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
 * A page covers all pixels that its window touches. Where the edges lie between two, at a scale of 1.25 for instance, it is
 * larger than what is seen of it, and the rim of the panel would be cut off.
 */
function onWholePixels({ x, y, width, height }: Rectangle, scaleFactor: number): Rectangle {
  const step = [1, 2, 4].find(length => Number.isInteger(length * scaleFactor)) ?? 1
  const down = (length: number) => Math.floor(length / step) * step
  const up = (length: number) => Math.ceil(length / step) * step
  return { x: down(x), y: down(y), width: up(width), height: up(height) }
}
