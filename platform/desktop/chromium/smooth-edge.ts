import type { X11Connection } from '../../x11/connection'
import { type Box, boxOf, type Outline } from '../../x11/outline'
import type { Size } from '../contract'
import { type ShapeExtension, toRow } from './x11-frame'

interface RenderExtension {
  a8: number
  rgba32: number
  CreatePicture(id: number, drawable: number, format: number, values: Record<string, number>): void
  FreePicture(id: number): void
  FillRectangles(operation: number, picture: number, color: number[], boxes: number[]): void
  Composite(operation: number, source: number, mask: number, target: number, ...places: number[]): void
}

interface DamageExtension {
  ReportLevel: { NonEmpty: number }
  Create(id: number, window: number, level: number): void
  Subtract(id: number, repaired: 0, parts: 0): void
}

const REPLACE = 1
const INPUT_OUTPUT = 1
const INCLUDE_INFERIORS = 1
const ALPHA_DEPTH = 8
/** So far from the edge the page's pixels lie wholly inside. */
const INWARDS = 2
const REPAINT_MS = 40

/**
 * The browser fills its windows, however clear they could be. Where an outline crosses pixels, a window above the page shows
 * the colours beside them, as clear as each pixel has to be. Clicks go through it.
 */
export class SmoothEdge {
  readonly #connection: X11Connection
  readonly #shape: ShapeExtension
  readonly #render: RenderExtension
  readonly #damage: DamageExtension
  readonly #edge: number
  readonly #pagePicture: number
  readonly #edgePicture: number
  readonly #pageDamage: number
  readonly #stop: () => void
  #mask = 0
  #corners: Outline['corners'] = []
  #repainting: NodeJS.Timeout | undefined

  private constructor(
    page: number,
    connection: X11Connection,
    extensions: [ShapeExtension, RenderExtension, DamageExtension],
  ) {
    const { client } = connection
    this.#connection = connection
    ;[this.#shape, this.#render, this.#damage] = extensions
    this.#edge = client.AllocID()
    this.#pagePicture = client.AllocID()
    this.#edgePicture = client.AllocID()
    this.#pageDamage = client.AllocID()
    client.CreateWindow(this.#edge, page, 0, 0, 1, 1, 0, 0, INPUT_OUTPUT, 0, {})
    this.#cut(this.#shape.Kind.Input, [])
    const { rgba32 } = this.#render
    this.#render.CreatePicture(this.#pagePicture, page, rgba32, { subwindowMode: INCLUDE_INFERIORS })
    this.#render.CreatePicture(this.#edgePicture, this.#edge, rgba32, {})
    this.#damage.Create(this.#pageDamage, page, this.#damage.ReportLevel.NonEmpty)
    this.#stop = connection.onEvent(event => {
      if (event.name !== 'DamageNotify' || event.damage !== this.#pageDamage) return
      this.#repainting ??= setTimeout(() => this.#paint(), REPAINT_MS)
    })
  }

  /** Null for a window without clear pixels: the browser gives them to those only that it opens under a compositor. */
  static async above(page: number, connection: X11Connection): Promise<SmoothEdge | null> {
    const [{ depth }, ...extensions] = await Promise.all([
      connection.ask<{ depth: number }>(reply => connection.client.GetGeometry(page, reply)),
      connection.extension<ShapeExtension>('shape'),
      connection.extension<RenderExtension>('render'),
      connection.extension<DamageExtension>('damage'),
    ])
    return depth === 32 ? new SmoothEdge(page, connection, extensions) : null
  }

  /** The size is that of the page's window, in pixels of the display. */
  show({ corners }: Outline, { width, height }: Size): void {
    const { client } = this.#connection
    const pixels = corners.flatMap(({ edge }) => edge)
    this.#corners = corners.filter(({ edge }) => edge.length)
    this.#cut(this.#shape.Kind.Bounding, pixels.map(boxOf))
    client.ConfigureWindow(this.#edge, { width, height })
    client.MapWindow(this.#edge)

    if (this.#mask) this.#render.FreePicture(this.#mask)
    const [pixmap, mask] = [client.AllocID(), client.AllocID()]
    client.CreatePixmap(pixmap, this.#edge, ALPHA_DEPTH, width, height)
    this.#render.CreatePicture(mask, pixmap, this.#render.a8, {})
    client.FreePixmap(pixmap)
    for (const share of new Set(pixels.map(pixel => pixel.share))) {
      const alike = pixels.filter(pixel => pixel.share === share).map(boxOf)
      this.#render.FillRectangles(REPLACE, mask, [0, 0, 0, share], alike.flatMap(toRow))
    }
    this.#mask = mask
    this.#paint()
  }

  hide(): void {
    this.#connection.client.UnmapWindow(this.#edge)
    this.#corners = []
  }

  /** Its windows go with the page's. */
  end(): void {
    clearTimeout(this.#repainting)
    this.#stop()
  }

  #cut(kind: number, boxes: Box[]): void {
    this.#shape.Rectangles(this.#shape.Op.Set, kind, this.#edge, 0, 0, boxes.map(toRow))
  }

  #paint(): void {
    clearTimeout(this.#repainting)
    this.#repainting = undefined
    // The browser may have opened a window for its own drawing.
    this.#connection.client.RaiseWindow(this.#edge)
    for (const { edge, inwards } of this.#corners) {
      const { x, y, width, height } = around(edge)
      const beside = [x + INWARDS * inwards.x, y + INWARDS * inwards.y]
      const places = [...beside, x, y, x, y, width, height]
      this.#render.Composite(REPLACE, this.#pagePicture, this.#mask, this.#edgePicture, ...places)
    }
    // Not before: what is painted here is damage, too.
    this.#damage.Subtract(this.#pageDamage, 0, 0)
  }
}

function around(pixels: { x: number; y: number }[]): Box {
  const [xs, ys] = [pixels.map(({ x }) => x), pixels.map(({ y }) => y)]
  const [x, y] = [Math.min(...xs), Math.min(...ys)]
  return { x, y, width: Math.max(...xs) - x + 1, height: Math.max(...ys) - y + 1 }
}
