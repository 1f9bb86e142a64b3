export interface Box {
  x: number
  y: number
  width: number
  height: number
}

/** Its corners are round where it has a radius. */
export interface RoundedBox extends Box {
  radius?: { top: number; bottom: number }
}

/** One that the outline crosses, and how much of it lies inside. */
export interface EdgePixel {
  x: number
  y: number
  share: number
}

export interface Corner {
  edge: EdgePixel[]
  /** The way to the middle of the box. */
  inwards: { x: 1 | -1; y: 1 | -1 }
}

/** What lies in some boxes, pixel by pixel of a display. */
export interface Outline {
  /** Wholly inside. */
  solid: Box[]
  corners: Corner[]
}

/** `scale` is how many pixels of the display make one of the boxes. */
export function outlineOf(boxes: RoundedBox[], scale: number): Outline {
  const parts = boxes.map(box => roundOff(box, scale))
  const solid = parts.flatMap(part => part.solid)
  const isCovered = ({ x, y }: EdgePixel) =>
    solid.some(box => x >= box.x && x < box.x + box.width && y >= box.y && y < box.y + box.height)
  const corners = parts.flatMap(part => part.corners)
  return {
    solid,
    corners: corners.map(corner => ({ ...corner, edge: corner.edge.filter(pixel => !isCovered(pixel)) })),
  }
}

/** For a display that shows a pixel or doesn't. */
export function wholePixels({ solid, corners }: Outline): Box[] {
  const seen = corners.flatMap(({ edge }) => edge).filter(({ share }) => share >= 0.5)
  return [...solid, ...seen.map(boxOf)]
}

export const boxOf = ({ x, y }: EdgePixel): Box => ({ x, y, width: 1, height: 1 })

function roundOff({ x, y, width, height, radius }: RoundedBox, scale: number): Outline {
  const toPixel = (length: number) => Math.round(length * scale)
  // With sizes rounded on their own, lines would stay open between boxes that touch.
  const [left, top, right, bottom] = [toPixel(x), toPixel(y), toPixel(x + width), toPixel(y + height)]
  const largest = Math.min(right - left, bottom - top) / 2
  const above = roundCorner(Math.min((radius?.top ?? 0) * scale, largest))
  const below = roundCorner(Math.min((radius?.bottom ?? 0) * scale, largest))
  const lines = [
    ...above.map((line, row) => ({ ...line, y: top + row })),
    ...below.map((line, row) => ({ ...line, y: bottom - 1 - row })),
  ]
  const corner = (isLeft: boolean, isTop: boolean): Corner => ({
    edge: lines.slice(...(isTop ? [0, above.length] : [above.length])).flatMap(({ y, shares }) =>
      shares.flatMap((share, column) => {
        const x = isLeft ? left + column : right - 1 - column
        return share > 0 ? [{ x, y, share }] : []
      }),
    ),
    inwards: { x: isLeft ? 1 : -1, y: isTop ? 1 : -1 },
  })
  return {
    solid: [
      ...lines.map(({ y, shares: { length: inset } }) => ({
        x: left + inset,
        y,
        width: right - left - 2 * inset,
        height: 1,
      })),
      {
        x: left,
        y: top + above.length,
        width: right - left,
        height: bottom - top - above.length - below.length,
      },
    ].filter(box => box.width > 0 && box.height > 0),
    corners: [corner(true, true), corner(false, true), corner(true, false), corner(false, false)],
  }
}

/** Line by line from the edge, how much lies inside of each pixel before the first that does so wholly. */
function roundCorner(radius: number): { shares: number[] }[] {
  const pixels = Array.from({ length: Math.ceil(radius) }, (_, index) => index)
  return pixels.map(line => ({
    shares: pixels.map(column => shareInside(column, line, radius)).filter(share => share < 1),
  }))
}

/** Each pixel is looked at in so many places across and down. */
const LOOKS = [1, 3, 5, 7].map(eighths => eighths / 8)

function shareInside(column: number, line: number, radius: number): number {
  const distances = LOOKS.flatMap(x => LOOKS.map(y => Math.hypot(radius - column - x, radius - line - y)))
  return distances.filter(distance => distance <= radius).length / distances.length
}
