// Outlines of windows, for desktops that can't show one with clear parts and cut it out instead.
import type { Rectangle } from '#desktop/contract'

/** A rectangle with round corners, line by line. */
export function roundedOutline(
  { x, y, width, height }: Rectangle,
  { top, bottom }: { top: number; bottom: number },
): Rectangle[] {
  return Array.from({ length: height }, (_, row) => {
    const inset = Math.max(cornerInset(row, top), cornerInset(height - 1 - row, bottom))
    return { x: x + inset, y: y + row, width: width - 2 * inset, height: 1 }
  })
}

/** How far a round corner draws in a line that lies so many lines from the edge. */
function cornerInset(line: number, radius: number): number {
  const rise = radius - line - 0.5
  return rise > 0 ? Math.round(radius - Math.sqrt(radius ** 2 - rise ** 2)) : 0
}
