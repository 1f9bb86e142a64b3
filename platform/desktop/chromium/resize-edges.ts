import x11, { type XColor } from 'x11'
import type { X11Connection } from '../../x11/connection'
import type { Size } from '../contract'
import type { DisplayPoint } from './manager-drag'

const INPUT_ONLY = 2
const LEFT_BUTTON = 1

const THICKNESS = 4
const CORNER = 8

const BLACK: XColor = { R: 0, G: 0, B: 0 }
const WHITE: XColor = { R: 0xffff, G: 0xffff, B: 0xffff }

/**
 * The edges and corners of a window, in the order in which window managers number them. Each has its
 * horizontal and vertical side, and its pointer in the X server's cursor font.
 */
const EDGES = [
  [-1, -1, 134],
  [0, -1, 138],
  [1, -1, 136],
  [1, 0, 96],
  [1, 1, 14],
  [0, 1, 16],
  [-1, 1, 12],
  [-1, 0, 70],
] as const

/** Invisible strips along the inner edges of a window without a frame, by which the user can resize it. */
export class ResizeEdges {
  readonly #connection: X11Connection
  readonly #edges: number[]
  readonly #scale: number
  readonly #stop: () => void

  constructor(
    connection: X11Connection,
    window: number,
    scale: number,
    onPulled: (edge: number, start: DisplayPoint) => void,
  ) {
    this.#connection = connection
    this.#scale = scale
    this.#edges = createEdges(connection, window)
    this.#stop = connection.onEvent(({ name, wid, keycode: button, rootx, rooty }) => {
      const edge = this.#edges.indexOf(wid as number)
      if (name !== 'ButtonPress' || button !== LEFT_BUTTON || edge < 0) return
      onPulled(edge, { x: rootx as number, y: rooty as number })
    })
  }

  /** Fits the resize strips to a window of this size, in device pixels. */
  fit({ width, height }: Size): void {
    const corner = Math.round(CORNER * this.#scale)
    const thickness = Math.round(THICKNESS * this.#scale)
    for (const [index, [across, down]] of EDGES.entries()) {
      const depth = across && down ? corner : thickness
      const [x, edgeWidth] = extent(across, width, depth, corner)
      const [y, edgeHeight] = extent(down, height, depth, corner)
      this.#connection.client.ConfigureWindow(this.#edges[index]!, {
        x,
        y,
        width: edgeWidth,
        height: edgeHeight,
      })
    }
  }

  setEnabled(isEnabled: boolean): void {
    const { client } = this.#connection
    for (const edge of this.#edges) {
      if (isEnabled) client.MapWindow(edge)
      else client.UnmapWindow(edge)
    }
  }

  /** Called when the window has closed, and the resize strips with it: stops listening for clicks on them. */
  forget(): void {
    this.#stop()
  }
}

/** Returns the start and length of a resize strip along one axis. Between corners it fills the whole gap. */
function extent(side: -1 | 0 | 1, length: number, depth: number, corner: number): [number, number] {
  if (side === 0) return [corner, Math.max(1, length - 2 * corner)]
  return [side < 0 ? 0 : length - depth, depth]
}

function createEdges({ client }: X11Connection, window: number): number[] {
  const font = client.AllocID()
  client.OpenFont(font, 'cursor')
  const edges = EDGES.map(([, , glyph]) => {
    const [edge, cursor] = [client.AllocID(), client.AllocID()]
    client.CreateGlyphCursor(cursor, font, font, glyph, glyph + 1, BLACK, WHITE)
    const eventMask = x11.eventMask.ButtonPress!
    client.CreateWindow(edge, window, 0, 0, 1, 1, 0, 0, INPUT_ONLY, 0, { eventMask, cursor })
    client.FreeCursor(cursor)
    return edge
  })
  client.CloseFont(font)
  return edges
}
