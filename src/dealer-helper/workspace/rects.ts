import type { Point, Rectangle } from '#shared/geometry'

/** Two absent rectangles are the same. */
export function sameRect(one: Rectangle | null, other: Rectangle | null): boolean {
  if (!one || !other) return one === other
  return one.x === other.x && one.y === other.y && one.width === other.width && one.height === other.height
}

/** They have more than an edge in common. */
export function overlap(one: Rectangle, other: Rectangle): boolean {
  const meet = (start: number, length: number, otherStart: number, otherLength: number) =>
    start < otherStart + otherLength && otherStart < start + length
  return meet(one.x, one.width, other.x, other.width) && meet(one.y, one.height, other.y, other.height)
}

/** From the screen into the workspace's window, whose corner is the origin. */
export function relativeRect(rect: Rectangle, origin: Point): Rectangle {
  return { x: rect.x - origin.x, y: rect.y - origin.y, width: rect.width, height: rect.height }
}

/** From the workspace's window to the screen. */
export function toScreenRect(rect: Rectangle, origin: Point): Rectangle {
  return { x: rect.x + origin.x, y: rect.y + origin.y, width: rect.width, height: rect.height }
}
