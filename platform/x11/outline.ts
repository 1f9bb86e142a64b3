export interface Box {
  x: number
  y: number
  width: number
  height: number
}

/** A box whose corners are round if it has a `radius`. */
export interface RoundedBox extends Box {
  radius?: { top: number; bottom: number }
}

/** A pixel that the outline crosses, so that it lies only partly inside. */
export interface EdgePixel {
  x: number
  y: number
  /** Share of the pixel's area that lies inside the outline, between 0 and 1. */
  share: number
  /** Offset to a pixel that lies completely inside and has the colour of the border there. */
  inwards: { x: number; y: number }
}

/** The area that some boxes cover together, in pixels of the display. */
export interface Outline {
  /** The pixels that lie completely inside, combined into boxes. */
  solid: Box[]
  edge: EdgePixel[]
}

/** Computes which pixels the boxes cover. `scale` is the number of display pixels per unit of the boxes. */
export function outlineOf(boxes: RoundedBox[], scale: number): Outline {
  const parts = boxes.map(box => roundOff(box, scale))
  const solid = parts.flatMap(part => part.solid)
  const isCovered = ({ x, y }: EdgePixel) =>
    solid.some(box => x >= box.x && x < box.x + box.width && y >= box.y && y < box.y + box.height)
  return { solid, edge: parts.flatMap(part => part.edge).filter(pixel => !isCovered(pixel)) }
}

/**
 * The outline for a display that can't show half-transparent pixels: an edge pixel is shown if at least half
 * of it lies inside.
 */
export function wholePixels({ solid, edge }: Outline): Box[] {
  return [...solid, ...edge.filter(({ share }) => share >= 0.5).map(boxOf)]
}

export const boxOf = ({ x, y }: EdgePixel): Box => ({ x, y, width: 1, height: 1 })

function roundOff({ x, y, width, height, radius }: RoundedBox, scale: number): Outline {
  const toPixel = (length: number) => Math.round(length * scale)
  // Round the positions of the sides, not the sizes: otherwise there would be gaps between boxes that touch.
  const [left, top, right, bottom] = [toPixel(x), toPixel(y), toPixel(x + width), toPixel(y + height)]
  const largest = Math.floor(Math.min(right - left, bottom - top) / 2)
  const above = roundCorner(Math.min(toPixel(radius?.top ?? 0), largest))
  const below = roundCorner(Math.min(toPixel(radius?.bottom ?? 0), largest))
  const lines = [
    ...above.map((line, row) => ({ ...line, y: top + row, down: 1 })),
    ...below.map((line, row) => ({ ...line, y: bottom - 1 - row, down: -1 })),
  ]
  const rest = { y: top + above.length, height: bottom - top - above.length - below.length }
  return {
    solid: [
      ...lines.map(({ inset, y }) => ({ x: left + inset, y, width: right - left - 2 * inset, height: 1 })),
      { ...rest, x: left, width: right - left },
    ].filter(box => box.width > 0 && box.height > 0),
    edge: lines.flatMap(({ edge, y, down }) =>
      edge.flatMap(({ x, share, inwards }) => [
        { x: left + x, y, share, inwards: { x: inwards.x, y: inwards.y * down } },
        { x: right - 1 - x, y, share, inwards: { x: -inwards.x, y: inwards.y * down } },
      ]),
    ),
  }
}

interface CornerLine {
  /** Number of pixels in this line of the corner before the first one that lies completely inside. */
  inset: number
  edge: Omit<EdgePixel, 'y'>[]
}

/**
 * Weight in the choice of the pixel from which an edge pixel gets its colour: one pixel deeper inside counts
 * as much as this many pixels further away.
 */
const DEPTH_COST = 8

/** Computes the pixels of a round top left corner, line by line from the top. */
function roundCorner(radius: number): CornerLine[] {
  const pixels = Array.from({ length: radius }, (_, index) => index)
  const lines = pixels.map(line => pixels.map(column => shareInside(column, line, radius)))
  const insets = lines.map(shares => shares.filter(share => share < 1).length)
  // The first pixel inside the corner in each line and, since the corner is symmetrical, in each column.
  const border = insets.flatMap((inset, line) => [
    { column: inset, line },
    { column: line, line: inset },
  ])
  /**
   * Offset from an edge pixel to the pixel from which it gets its colour. A thin border is only visible in
   * pixels that touch the outline, so one of these is preferred to the nearest pixel inside.
   */
  const offsetToBorder = (x: number, y: number) => {
    const ways = border.map(({ column, line }) => ({
      x: column - x,
      y: line - y,
      cost: Math.abs(column - x) + Math.abs(line - y) + DEPTH_COST * depth(column, line, radius),
    }))
    const best = ways.reduce((one, other) => (other.cost < one.cost ? other : one))
    return { x: best.x, y: best.y }
  }
  return lines.map((shares, line) => ({
    inset: insets[line]!,
    edge: shares.flatMap((share, x) =>
      share === 0 || share === 1 ? [] : [{ x, share, inwards: offsetToBorder(x, line) }],
    ),
  }))
}

/** Distance between the outline and a pixel that lies inside. */
function depth(column: number, line: number, radius: number): number {
  return Math.max(0, radius - Math.sqrt((radius - column) ** 2 + (radius - line) ** 2))
}

/** Positions at which a pixel is sampled, across and down, to find out how much of it lies inside. */
const SAMPLE_POSITIONS = [1, 3, 5, 7].map(eighths => eighths / 8)

function shareInside(column: number, line: number, radius: number): number {
  let inside = 0
  for (const x of SAMPLE_POSITIONS) {
    for (const y of SAMPLE_POSITIONS) {
      if ((radius - column - x) ** 2 + (radius - line - y) ** 2 <= radius ** 2) inside += 1
    }
  }
  return inside / SAMPLE_POSITIONS.length ** 2
}
