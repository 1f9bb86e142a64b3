import type { Rectangle } from '#desktop/contract'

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
export function capsuleWindowBounds(workArea: Rectangle, contentHeight: number, top?: number): Rectangle {
  const height = Math.min(Math.max(contentHeight, MIN_HEIGHT), workArea.height - 2 * GAP)
  const highest = workArea.y + GAP
  const lowest = workArea.y + workArea.height - GAP - height
  return {
    x: workArea.x + workArea.width - CAPSULE_WIDTH - GAP_BESIDE,
    y: top === undefined ? Math.round((highest + lowest) / 2) : Math.min(Math.max(top, highest), lowest),
    width: CAPSULE_WIDTH,
    height,
  }
}
