import type { Display, Rectangle } from '#desktop/contract'

const DEFAULT_SIZE = { width: 420, height: 560 }
export const AGENT_WINDOW_MIN_SIZE = { width: 320, height: 280 }

const MARGIN = 24
/** At least this much of the window has to be on a display, so that the user can find and move it. */
const VISIBLE = { width: 80, height: 40 }

/**
 * Returns the position of the last window if it is still on a display, or else the top right of the given
 * display.
 */
export function placeAgentWindow(
  lastBounds: Rectangle | null,
  displays: readonly Display[],
  { workArea }: Display,
): Rectangle {
  const isOnScreen = lastBounds && displays.some(display => isWithinReach(lastBounds, display.workArea))
  return isOnScreen ? lastBounds : atTopRight(workArea)
}

function isWithinReach(window: Rectangle, area: Rectangle): boolean {
  const { width, height } = window
  if (width <= 0 || height <= 0) return false
  const across = Math.min(window.x + width, area.x + area.width) - Math.max(window.x, area.x)
  const down = Math.min(window.y + height, area.y + area.height) - Math.max(window.y, area.y)
  return across >= Math.min(VISIBLE.width, width) && down >= Math.min(VISIBLE.height, height)
}

function atTopRight(area: Rectangle): Rectangle {
  const sideOf = (side: 'width' | 'height') =>
    Math.min(DEFAULT_SIZE[side], Math.max(AGENT_WINDOW_MIN_SIZE[side], area[side] - 2 * MARGIN))
  const width = sideOf('width')
  return {
    x: Math.round(area.x + area.width - width - MARGIN),
    y: Math.round(area.y + MARGIN),
    width,
    height: sideOf('height'),
  }
}
