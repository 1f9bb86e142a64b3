import type { Rectangle } from '#desktop/contract'

export const CAPSULE_WIDTH = 338
/** Until the page has said how high its content is. */
export const CAPSULE_DEFAULT_CONTENT_HEIGHT = 360
export const CAPSULE_MAX_CONTENT_HEIGHT = 4096

const GAP_BESIDE = 8
/** Above the panel and below it. */
const GAP = 12
const MIN_HEIGHT = 140

/** At the right edge of the work area, in the middle of its height. */
export function capsuleWindowBounds(workArea: Rectangle, contentHeight: number): Rectangle {
  const height = Math.min(Math.max(contentHeight, MIN_HEIGHT), workArea.height - 2 * GAP)
  return {
    x: workArea.x + workArea.width - CAPSULE_WIDTH - GAP_BESIDE,
    y: workArea.y + Math.round((workArea.height - height) / 2),
    width: CAPSULE_WIDTH,
    height,
  }
}
