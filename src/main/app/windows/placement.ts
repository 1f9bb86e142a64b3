// Keeps windows within the available displays.
import type { Display, Rectangle, Size } from '#desktop/contract'

/**
 * Limits the size of a window to that of a display. Otherwise its lower part, with its buttons, would be out
 * of reach on a small one.
 */
export function fitInto(area: Size, { width, height }: Size): Size {
  return { width: Math.min(width, area.width), height: Math.min(height, area.height) }
}

/**
 * Limits the minimum size of a window, so that it can be made to fit on every display to which its user may
 * move it.
 */
export function fitOnEvery(displays: readonly Display[], size: Size): Size {
  return displays.reduce((smallest, { workArea }) => fitInto(workArea, smallest), size)
}

/**
 * Returns the new place of a window after displays were added, removed or changed. A window stays where its
 * user has put it, as long as it fits there and its title bar can be reached.
 */
export function keepWithinReach(
  window: Rectangle,
  minimum: Size,
  areas: readonly Rectangle[],
  nearest: Rectangle,
): Rectangle {
  const size = fitInto(nearest, {
    width: Math.max(window.width, minimum.width),
    height: Math.max(window.height, minimum.height),
  })
  const hasRoom = size.width === window.width && size.height === window.height
  const title = { x: window.x + window.width / 2, y: window.y }
  if (hasRoom && areas.some(area => contains(area, title))) return window
  return {
    x: within(window.x, nearest.x, nearest.x + nearest.width - size.width),
    y: within(window.y, nearest.y, nearest.y + nearest.height - size.height),
    ...size,
  }
}

const within = (value: number, lowest: number, highest: number) => Math.min(Math.max(value, lowest), highest)

const contains = ({ x, y, width, height }: Rectangle, point: { x: number; y: number }) =>
  point.x >= x && point.x < x + width && point.y >= y && point.y < y + height
