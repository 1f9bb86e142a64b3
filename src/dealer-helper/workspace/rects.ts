import type { Point, Rectangle } from '#shared/geometry'

/** Returns whether two rectangles are equal. Two `null`s are. */
export function sameRect(one: Rectangle | null, other: Rectangle | null): boolean {
  if (!one || !other) return one === other
  return one.x === other.x && one.y === other.y && one.width === other.width && one.height === other.height
}

/** Returns whether two rectangles overlap. A common edge isn't enough. */
export function overlap(one: Rectangle, other: Rectangle): boolean {
  const meet = (start: number, length: number, otherStart: number, otherLength: number) =>
    start < otherStart + otherLength && otherStart < start + length
  return meet(one.x, one.width, other.x, other.width) && meet(one.y, one.height, other.y, other.height)
}

/** Converts screen coordinates to coordinates in the workspace's window, whose corner is `origin`. */
export function relativeRect(rect: Rectangle, origin: Point): Rectangle {
  return { x: rect.x - origin.x, y: rect.y - origin.y, width: rect.width, height: rect.height }
}

/** Converts coordinates in the workspace's window to screen coordinates. */
export function toScreenRect(rect: Rectangle, origin: Point): Rectangle {
  return { x: rect.x + origin.x, y: rect.y + origin.y, width: rect.width, height: rect.height }
}
