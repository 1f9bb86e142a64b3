import type { XEvent } from 'x11'
import { ManagedFrame } from './managed-frame'
import { ManagerDrag, MOVE, sendRelease } from './manager-drag'
import { ResizeEdges } from './resize-edges'
import type { FrameState } from './window-frame'
import { type FrameDisplay, words } from './x11-frame'

const NO_FRAME = 0
const EVERY_FUNCTION = 1
/** The functions that a window manager may offer for a window: resize, move, minimise and close. */
const ALL_BUT_MAXIMIZE = 2 | 4 | 8 | 32

/**
 * A normal window whose page draws the title bar. The desktop draws no border either: asked for one, some
 * window managers would add their own title bar.
 */
export class BareFrame extends ManagedFrame {
  readonly #drag: ManagerDrag
  readonly #edges: ResizeEdges

  constructor(window: number, display: FrameDisplay) {
    super(window, display)
    const { connection, atoms, scale } = display
    this.#drag = new ManagerDrag(connection, window, atoms._NET_WM_MOVERESIZE)
    this.#edges = new ResizeEdges(connection, window, scale, (edge, start) => {
      this.#drag.begin(edge, start).catch(() => {})
    })
  }

  override apply(state: FrameState, changed: ReadonlySet<keyof FrameState>): void {
    if (changed.has('isMaximizable')) this.#describe(state)
    super.apply(state, changed)
    if (changed.has('isResizable')) this.#edges.setEnabled(state.isResizable)
  }

  override pull({ x, y }: { x: number; y: number }): void {
    const { client, connection, handle } = this
    // Tell the browser that the mouse button was released: until then it grabs the pointer, which the window
    // manager needs for the drag.
    sendRelease(connection, handle)
    const inWindow = this.toDisplay({ x, y, width: 0, height: 0 })
    connection
      .ask<{ destX: number; destY: number }>(reply =>
        client.TranslateCoordinates(handle, connection.root, inWindow.x, inWindow.y, reply),
      )
      .then(({ destX, destY }) => this.#drag.begin(MOVE, { x: destX, y: destY }))
      .catch(() => {})
  }

  #describe({ isMaximizable }: FrameState): void {
    const { _MOTIF_WM_HINTS } = this.atoms
    const tellsFunctionsAndFrame = 1 | 2
    const functions = isMaximizable ? EVERY_FUNCTION : ALL_BUT_MAXIMIZE
    const hints = [tellsFunctionsAndFrame, functions, NO_FRAME, 0, 0]
    this.client.ChangeProperty(0, this.handle, _MOTIF_WM_HINTS, _MOTIF_WM_HINTS, 32, words(hints))
  }

  protected override receive(event: XEvent): void {
    super.receive(event)
    if (event.name === 'ConfigureNotify') this.#edges.fit(event as unknown as FrameState['bounds'])
  }

  protected override released(): void {
    this.#edges.forget()
  }
}
