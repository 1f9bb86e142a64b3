import type { X11Connection } from '../../x11/connection'
import { type Box, boxOf, type EdgePixel } from '../../x11/outline'
import type { Size } from '../contract'
import { type ShapeExtension, toRow } from './x11-frame'

interface RenderExtension {
  a8: number
  rgba32: number
  CreatePicture(id: number, drawable: number, format: number, values: Record<string, number>): void
  FreePicture(id: number): void
  SetPictureClipRectangles(id: number, x: number, y: number, boxes: number[]): void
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
const REPAINT_MS = 40

/**
 * Gives a window smooth edges, since the browser always paints its windows opaque. Another window above the
 * page covers the pixels through which the outline runs: it shows the colours beside them, each pixel as
 * transparent as it has to be. Clicks pass through it.
 */
export class SmoothEdge {
  readonly #connection: X11Connection
  readonly #shape: ShapeExtension
  readonly #render: RenderExtension
  readonly #damage: DamageExtension
  readonly #edge: number
  readonly #pagePicture: number
  readonly #pageDamage: number
  readonly #stop: () => void
  #mask = 0
  /** The pixels of the edge, grouped by the side from which they copy their colour. */
  #parts: { picture: number; inwards: EdgePixel['inwards'] }[] = []
  #size: Size = { width: 0, height: 0 }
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
    this.#pageDamage = client.AllocID()
    client.CreateWindow(this.#edge, page, 0, 0, 1, 1, 0, 0, INPUT_OUTPUT, 0, {})
    this.#cut(this.#shape.Kind.Input, [])
    const { rgba32 } = this.#render
    this.#render.CreatePicture(this.#pagePicture, page, rgba32, { subwindowMode: INCLUDE_INFERIORS })
    this.#damage.Create(this.#pageDamage, page, this.#damage.ReportLevel.NonEmpty)
    this.#stop = connection.onEvent(event => {
      if (event.name !== 'DamageNotify' || event.damage !== this.#pageDamage) return
      this.#repainting ??= setTimeout(() => this.#paint(), REPAINT_MS)
    })
  }

  /**
   * Resolves to `null` for a window that can't be transparent. The browser only makes windows transparent
   * that it opens while a compositor is running.
   */
  static async above(page: number, connection: X11Connection): Promise<SmoothEdge | null> {
    const [{ depth }, ...extensions] = await Promise.all([
      connection.ask<{ depth: number }>(reply => connection.client.GetGeometry(page, reply)),
      connection.extension<ShapeExtension>('shape'),
      connection.extension<RenderExtension>('render'),
      connection.extension<DamageExtension>('damage'),
    ])
    return depth === 32 ? new SmoothEdge(page, connection, extensions) : null
  }

  /** Shows these pixels of the edge. The size is that of the page's window, in device pixels. */
  show(pixels: EdgePixel[], { width, height }: Size): void {
    const { client } = this.#connection
    this.#size = { width, height }
    this.#cut(this.#shape.Kind.Bounding, pixels.map(boxOf))
    client.ConfigureWindow(this.#edge, { width, height })
    client.MapWindow(this.#edge)
    this.#mask = this.#createMask(pixels)
    this.#forgetParts()
    this.#parts = groupBy(pixels, ({ inwards }) => `${inwards.x} ${inwards.y}`).map(alike => {
      const picture = client.AllocID()
      this.#render.CreatePicture(picture, this.#edge, this.#render.rgba32, {})
      this.#render.SetPictureClipRectangles(picture, 0, 0, alike.map(boxOf).flatMap(toRow))
      return { picture, inwards: alike[0]!.inwards }
    })
    this.#paint()
  }

  hide(): void {
    this.#connection.client.UnmapWindow(this.#edge)
    this.#forgetParts()
  }

  /** Called when the page's window has closed, which also closes the window of the edge. */
  end(): void {
    clearTimeout(this.#repainting)
    this.#stop()
    if (this.#mask) this.#render.FreePicture(this.#mask)
  }

  #forgetParts(): void {
    for (const { picture } of this.#parts) this.#render.FreePicture(picture)
    this.#parts = []
  }

  /** Creates the mask that says how opaque each pixel of the edge is. */
  #createMask(pixels: EdgePixel[]): number {
    const { client } = this.#connection
    if (this.#mask) this.#render.FreePicture(this.#mask)
    const [pixmap, mask] = [client.AllocID(), client.AllocID()]
    client.CreatePixmap(pixmap, this.#edge, ALPHA_DEPTH, this.#size.width, this.#size.height)
    this.#render.CreatePicture(mask, pixmap, this.#render.a8, {})
    client.FreePixmap(pixmap)
    for (const alike of groupBy(pixels, pixel => pixel.share))
      this.#render.FillRectangles(REPLACE, mask, [0, 0, 0, alike[0]!.share], alike.map(boxOf).flatMap(toRow))
    return mask
  }

  #cut(kind: number, boxes: Box[]): void {
    this.#shape.Rectangles(this.#shape.Op.Set, kind, this.#edge, 0, 0, boxes.map(toRow))
  }

  #paint(): void {
    clearTimeout(this.#repainting)
    this.#repainting = undefined
    // Raise the edge's window: the browser may have opened one for its own drawing, which would cover it.
    this.#connection.client.RaiseWindow(this.#edge)
    const { width, height } = this.#size
    for (const { picture, inwards } of this.#parts) {
      const places = [inwards.x, inwards.y, 0, 0, 0, 0, width, height]
      this.#render.Composite(REPLACE, this.#pagePicture, this.#mask, picture, ...places)
    }
    // Clear the record of the page's changed areas after painting the edge, not before: the painting is
    // recorded, too, and would start the next one.
    this.#damage.Subtract(this.#pageDamage, 0, 0)
  }
}

function groupBy(pixels: EdgePixel[], trait: (pixel: EdgePixel) => string | number): EdgePixel[][] {
  const groups = new Map<string | number, EdgePixel[]>()
  for (const pixel of pixels) groups.set(trait(pixel), [...(groups.get(trait(pixel)) ?? []), pixel])
  return [...groups.values()]
}
