import { boxOf, outlineOf, wholePixels } from '../../x11/outline'
import { isInsideWayland } from '../../x11/wayland'
import type { RoundedRectangle, Size } from '../contract'
import { SmoothEdge } from './smooth-edge'
import { cutWindow, type FrameDisplay, words } from './x11-frame'

const CARDINAL_TYPE = 6
const [CLEAR, SOLID] = [0, -1]

/**
 * The shape of a closed overlay on a Wayland desktop. Its X server crashes, and takes the session with it,
 * when a window with an empty shape changes its size.
 */
const ONE_PIXEL = [{ x: 0, y: 0, width: 1, height: 1 }]

/** Cuts an overlay to its visible parts, with smooth edges where the desktop supports transparency. */
export class OverlayOutline {
  readonly #window: number
  readonly #display: FrameDisplay
  readonly #stop: () => void
  readonly #opening: Promise<SmoothEdge | null>
  #edge: SmoothEdge | null = null
  #shape: RoundedRectangle[] | null = null
  #size: Size = { width: 1, height: 1 }

  /** `outdated` is called when the desktop has begun to support smooth edges, but only for new windows. */
  constructor(window: number, display: FrameDisplay, outdated: () => void) {
    const { compositor, connection } = display
    this.#window = window
    this.#display = display
    this.#stop = compositor.changed.add(() => {
      if (this.#edge) this.repeat()
      else if (compositor.isRunning) outdated()
    })
    this.#opening = SmoothEdge.above(window, connection).catch(() => null)
    void this.#opening.then(edge => {
      this.#edge = edge
      if (edge) this.repeat()
    })
  }

  /** Applies a new shape of the overlay, and the new size of its window in device pixels. */
  follow(shape: RoundedRectangle[] | null, { width, height }: Size): void {
    const hasMovedOnly = shape === this.#shape && width === this.#size.width && height === this.#size.height
    if (hasMovedOnly) return
    this.#shape = shape
    this.#size = { width, height }
    this.#apply()
  }

  /**
   * Applies the shape once more: the browser has removed it, or smooth edges have become possible or
   * impossible.
   */
  repeat(): void {
    if (this.#shape) this.#apply()
  }

  #apply(): void {
    const isClosed = this.#shape?.length === 0
    if (this.#edge && this.#shape && !isClosed && this.#display.compositor.isRunning) {
      this.#cutSmoothly(this.#edge, this.#shape)
    } else {
      this.#edge?.hide()
      const outline = this.#shape && wholePixels(outlineOf(this.#shape, this.#display.scale))
      this.#cut(isClosed && isInsideWayland() ? ONE_PIXEL : outline)
    }
    // GNOME draws the whole window on Wayland, whatever its shape: make a closed overlay transparent.
    if (isInsideWayland()) this.#setOpacity(isClosed ? CLEAR : SOLID)
  }

  /**
   * Deletes the browser's claim that the window is opaque: the desktop wouldn't draw anything below the
   * transparent parts.
   */
  removeOpaqueRegion(): void {
    const { connection, atoms } = this.#display
    if (this.#edge) connection.client.DeleteProperty(this.#window, atoms._NET_WM_OPAQUE_REGION)
  }

  /** Called when the overlay has closed: stops following the compositor and releases the smooth edge. */
  end(): void {
    this.#stop()
    void this.#opening.then(edge => edge?.end())
  }

  #cutSmoothly(edge: SmoothEdge, shape: RoundedRectangle[]): void {
    const outline = outlineOf(shape, this.#display.scale)
    this.#cut([...outline.solid, ...outline.edge.map(boxOf)])
    edge.show(outline.edge, this.#size)
    this.removeOpaqueRegion()
  }

  #cut(boxes: Parameters<typeof cutWindow>[3]): void {
    const { shape } = this.#display
    cutWindow(shape, this.#window, shape.Kind.Bounding, boxes)
  }

  #setOpacity(opacity: number): void {
    const { connection, atoms } = this.#display
    const { _NET_WM_WINDOW_OPACITY } = atoms
    connection.client.ChangeProperty(
      0,
      this.#window,
      _NET_WM_WINDOW_OPACITY,
      CARDINAL_TYPE,
      32,
      words([opacity]),
    )
  }
}
