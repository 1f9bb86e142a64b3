import type { XClient } from 'x11'
import type { X11Connection } from './connection'
import type { ScreenPoint } from './drop-target'

interface ShapeExtension {
  Op: { Set: number }
  Kind: { Bounding: number; Input: number }
  Rectangles(op: number, kind: number, window: number, x: number, y: number, rectangles: number[][]): void
}

export interface Box extends ScreenPoint {
  width: number
  height: number
}

/** Distance between the pointer and the picture, which must not cover the drop position. */
const DISTANCE = 12

const INCLUDE_INFERIORS = 1
const INPUT_OUTPUT = 1

/** A picture of a part of a window that follows the pointer during a drag. Clicks and drops go through it. */
export class DragImage {
  readonly #client: XClient
  readonly #window: number

  private constructor(client: XClient, window: number) {
    this.#client = client
    this.#window = window
  }

  /**
   * Copies the parts of the window that lie in the boxes, as the screen shows them now. `null` when no box
   * lies inside the window.
   */
  static async take(connection: X11Connection, window: number, boxes: Box[]): Promise<DragImage | null> {
    const { client, root } = connection
    const [{ depth, ...size }, { visual, colormap }, shape] = await Promise.all([
      connection.ask<{ depth: number; width: number; height: number }>(reply =>
        client.GetGeometry(window, reply),
      ),
      connection.ask<{ visual: number; colormap: number }>(reply =>
        client.GetWindowAttributes(window, reply),
      ),
      connection.extension<ShapeExtension>('shape'),
    ])
    const seen = boxes.filter(
      box => box.x >= 0 && box.y >= 0 && box.x + box.width <= size.width && box.y + box.height <= size.height,
    )
    if (!seen.length) return null
    const x = Math.min(...seen.map(box => box.x))
    const y = Math.min(...seen.map(box => box.y))
    const width = Math.max(...seen.map(box => box.x + box.width)) - x
    const height = Math.max(...seen.map(box => box.y + box.height)) - y

    const [copy, pen, id] = [client.AllocID(), client.AllocID(), client.AllocID()]
    client.CreatePixmap(copy, window, depth, width, height)
    client.CreateGC(pen, copy, { subwindowMode: INCLUDE_INFERIORS, graphicsExposures: 0 })
    client.CopyArea(window, copy, pen, x, y, 0, 0, width, height)
    client.CreateWindow(id, root, 0, 0, width, height, 0, depth, INPUT_OUTPUT, visual, {
      backgroundPixmap: copy,
      borderPixel: 0,
      colormap,
      overrideRedirect: 1,
    })
    const outline = seen.map(box => [box.x - x, box.y - y, box.width, box.height])
    shape.Rectangles(shape.Op.Set, shape.Kind.Bounding, id, 0, 0, outline)
    shape.Rectangles(shape.Op.Set, shape.Kind.Input, id, 0, 0, [])
    return new DragImage(client, id)
  }

  moveTo({ x, y }: ScreenPoint): void {
    this.#client.ConfigureWindow(this.#window, { x: x + DISTANCE, y: y + DISTANCE })
    this.#client.MapWindow(this.#window)
  }

  remove(): void {
    this.#client.DestroyWindow(this.#window)
  }
}
