import type { Rectangle, Size } from '../contract'

/** The outline of a rectangle with round corners, for a display that knows only boxes. */
export function roundCorners({ width, height }: Size, radius: number): Rectangle[] {
  const rounded = Math.min(radius, Math.floor(height / 2))
  const lines = Array.from({ length: rounded }, (_, line) => {
    const rise = radius - line - 0.5
    const x = Math.round(radius - Math.sqrt(radius ** 2 - rise ** 2))
    return { x, y: line, width: Math.max(0, width - 2 * x), height: 1 }
  })
  const below = lines.map(line => ({ ...line, y: height - 1 - line.y }))
  return [...lines, { x: 0, y: rounded, width, height: height - 2 * rounded }, ...below]
}
