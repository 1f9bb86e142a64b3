import x11, { type XEvent } from 'x11'
import type { Rectangle } from '../contract'
import { Listeners } from '../listeners'
import type { FrameState } from './window-frame'
import { type FrameDisplay, words, X11Frame } from './x11-frame'

const INPUT_OUTPUT = 1
const INCLUDE_INFERIORS = 1
const WHITE = 0xffffff
const ATOM_TYPE = 4
/** A view that hasn't moved for this time has reached its place: an animation moves it with every frame. */
const AT_REST_MS = 100
/** Time for which the browser's alert, confirm or prompt may stay visible in the page after the answer. */
const DRAWN_AGAIN_MS = 500
/** How the X server marks focus events of a window when the focus goes to a window within it. */
const ON_ITS_WAY = [1, 4]
const isClear = (color: string) => /^#.{6}00$/.test(color)

/**
 * A window of the browser that fills a part of another window. It lies in a holder, which keeps the view's
 * shape whatever the size, and shows a colour until the page has painted.
 */
export class ViewFrame extends X11Frame {
  /** Emitted when the view gets the keyboard focus within its window. */
  readonly focusing = new Listeners()
  /** Emitted when the application wants the view to get the keyboard focus. */
  readonly focusRequested = new Listeners()
  readonly hidden = new Listeners()
  readonly gone = new Listeners()
  readonly #holder: number
  #size = { width: 0, height: 0 }
  #hasPicture = false
  #hasStill = false
  /** Timer that removes the page's still image a moment after an alert, confirm or prompt was answered. */
  #lastStill: NodeJS.Timeout | undefined
  #color = WHITE
  #isFullScreen = false
  /**
   * True while the holder has the keyboard focus. It takes the focus until the browser's window is visible:
   * X11 gives it only to visible windows.
   */
  #isHolderFocused = false
  #resting: NodeJS.Timeout | undefined

  constructor(window: number, display: FrameDisplay) {
    super(window, display)
    const { connection } = display
    const { client, root } = connection
    this.#holder = client.AllocID()
    client.CreateWindow(this.#holder, root, 0, 0, 1, 1, 0, 0, INPUT_OUTPUT, 0, {
      overrideRedirect: 1,
      eventMask: x11.eventMask.StructureNotify! | x11.eventMask.FocusChange!,
    })
    client.ReparentWindow(window, this.#holder, 0, 0)
    // Tell the browser that the focus has come and gone: until then it takes a new window for focused.
    this.tellBrowser('FocusIn')
    this.tellBrowser('FocusOut')
    const stop = connection.onEvent(event => {
      if (event.wid !== this.#holder) return
      if (event.name === 'ConfigureNotify') this.#report(event)
      if (event.name === 'FocusOut') this.#isHolderFocused = false
      if (event.name === 'FocusIn') this.#isHolderFocused = !ON_ITS_WAY.includes(event.detail as number)
    })
    this.gone.add(stop)
  }

  protected override get outer(): number {
    return this.#holder
  }

  enter(stage: number): void {
    this.client.ReparentWindow(this.#holder, stage, 0, 0)
  }

  apply(state: FrameState, changed: ReadonlySet<keyof FrameState>): void {
    const { client } = this
    if (changed.has('bounds')) this.place(state.bounds)
    if (changed.has('shape')) this.cut(this.shape.Kind.Bounding, state.shape)
    if (changed.has('isStill') && state.isStill && !this.#hasStill) this.takeStill().catch(() => {})
    // Without a colour, the content below stays visible until the page has painted.
    if (changed.has('backgroundColor')) {
      this.#fill(state.backgroundColor)
      // X11 applies a new background only to newly exposed areas: clear the window to repaint it.
      client.ClearArea(this.#holder, 0, 0, 0, 0, 0)
    }
    if (changed.has('hasPicture') || changed.has('isStill')) {
      this.#hasPicture = state.hasPicture && !state.isStill
      this.#map(this.handle, this.#hasPicture)
      if (this.#hasPicture && this.#isHolderFocused) this.focus()
    }
    if (changed.has('isStill') && !state.isStill) {
      this.#hasStill = false
      this.#lastStill = setTimeout(() => this.#dropStill(state), DRAWN_AGAIN_MS).unref()
    }
    if (changed.has('isVisible')) this.#map(this.#holder, state.isVisible)
    if (!state.isVisible) this.hidden.emit()
  }

  focus(): void {
    this.focusing.emit()
    const revertToParent = 2
    this.client.SetInputFocus(this.#hasPicture ? this.handle : this.#holder, revertToParent)
  }

  override requestFocus(): void {
    this.focusRequested.emit()
  }

  /** Takes a still image of the view and shows it behind the browser's window. */
  async takeStill(): Promise<void> {
    const { client, connection } = this
    this.#hasStill = true
    if (this.#lastStill) {
      clearTimeout(this.#lastStill)
      this.#lastStill = undefined
      return
    }
    const { width, height } = this.#size
    const [still, pen] = [client.AllocID(), client.AllocID()]
    client.CreatePixmap(still, this.#holder, connection.display.screen[0]!.root_depth, width, height)
    const foreground = this.#color
    client.CreateGC(pen, still, { foreground, subwindowMode: INCLUDE_INFERIORS, graphicsExposures: 0 })
    // Fill the image with the background colour first: parts that other windows cover can't be copied.
    client.PolyFillRectangle(still, pen, [0, 0, width, height])
    client.CopyArea(this.#holder, still, pen, 0, 0, 0, 0, width, height)
    client.ChangeWindowAttributes(this.#holder, { backgroundPixmap: still })
    client.FreeGC(pen)
    client.FreePixmap(still)
    // Wait for any answer of the X server: then the image is complete, whatever the browser draws next.
    await connection.ask(reply => client.GetInputFocus(reply))
  }

  async isSeenAt(point: { x: number; y: number }): Promise<boolean> {
    const { root } = this.connection
    const { x, y } = this.toDisplay({ ...point, width: 0, height: 0 })
    let window = root
    while (window && window !== this.#holder) {
      const { child } = await this.connection.ask<{ child: number }>(reply =>
        this.client.TranslateCoordinates(root, window, x, y, reply),
      )
      window = child
    }
    return window === this.#holder
  }

  /** Whether a window of the display is part of this view, for example the one with the keyboard focus. */
  owns(window: number): boolean {
    return window === this.handle || window === this.#holder
  }

  override repeatSize(): void {
    const { width, height } = this.#size
    // Send the page its size again. The browser only does that after a change: make the window one pixel
    // higher for a moment.
    this.client.ConfigureWindow(this.handle, { width, height: height + 1 })
    this.#resize()
  }

  protected override receive(event: XEvent): void {
    super.receive(event)
    // The browser moves a new window to a position of its own choice: move it back.
    if (event.name === 'ConfigureNotify' && (event.x !== 0 || event.y !== 0)) {
      this.client.ConfigureWindow(this.handle, { x: 0, y: 0 })
    }
    // On a busy computer the window manager may take the window over before the application does. It releases
    // it only now, among all other windows: put it back into the holder.
    if (event.name === 'ReparentNotify' && event.parent !== this.#holder) {
      this.client.ReparentWindow(this.handle, this.#holder, 0, 0)
    }
    if (event.name === 'ClientMessage' && event.message_type === this.atoms._NET_WM_STATE) {
      this.#answerWish(event.data as number[])
    }
  }

  protected override place(bounds: Rectangle): void {
    const { width, height } = this.toDisplay(bounds)
    if (width !== this.#size.width || height !== this.#size.height) {
      this.#size = { width, height }
      this.#resize()
    }
    super.place(bounds)
  }

  /**
   * Tells the browser where on the screen its window is. The browser only knows the position within the
   * holder, and would open the menus of its pages in the wrong place.
   */
  tellPlace(): void {
    clearTimeout(this.#resting)
    this.#resting = setTimeout(() => {
      // Errors are ignored: the view may close before the browser is told its position.
      this.#tellPlace().catch(() => {})
    }, AT_REST_MS).unref()
  }

  protected override released(): void {
    clearTimeout(this.#resting)
    clearTimeout(this.#lastStill)
    this.client.DestroyWindow(this.#holder)
    this.hidden.emit()
    this.gone.emit()
  }

  /**
   * Answers the browser's request for full screen. The browser waits for a window manager to answer, but none
   * knows of this window. What a site shows in full screen fills only its view.
   */
  #answerWish([isWanted, ...states]: number[]): void {
    const { _NET_WM_STATE, _NET_WM_STATE_FULLSCREEN } = this.atoms
    if (!states.includes(_NET_WM_STATE_FULLSCREEN)) return
    this.#isFullScreen = isWanted !== 0
    const answer = words(this.#isFullScreen ? [_NET_WM_STATE_FULLSCREEN] : [])
    this.client.ChangeProperty(0, this.handle, _NET_WM_STATE, ATOM_TYPE, 32, answer)
    this.#resize()
  }

  #dropStill({ backgroundColor }: FrameState): void {
    this.#lastStill = undefined
    this.#fill(backgroundColor)
  }

  #fill(color: string | null): void {
    if (!color || isClear(color)) return
    this.#color = Number.parseInt(color.slice(1, 7), 16)
    this.client.ChangeWindowAttributes(this.#holder, { backgroundPixel: this.#color })
  }

  #resize(): void {
    const { width, height } = this.#size
    // The page notices full screen only when its size changes, too: make the window one pixel higher.
    const beyond = this.#isFullScreen ? 1 : 0
    this.client.ConfigureWindow(this.handle, { x: 0, y: 0, width, height: height + beyond })
  }

  #map(window: number, isVisible: boolean): void {
    if (isVisible) this.client.MapWindow(window)
    else this.client.UnmapWindow(window)
  }

  #report(event: XEvent): void {
    const { x, y, width, height } = event as unknown as FrameState['bounds']
    this.events.changed.emit({ bounds: this.fromDisplay({ x, y, width, height }) })
    this.tellPlace()
  }

  async #tellPlace(): Promise<void> {
    const { client, connection, handle } = this
    const [size, { destX, destY }] = await Promise.all([
      connection.ask<{ width: number; height: number }>(reply => client.GetGeometry(handle, reply)),
      connection.ask<{ destX: number; destY: number }>(reply =>
        client.TranslateCoordinates(handle, connection.root, 0, 0, reply),
      ),
    ])
    client.SendEvent(handle, 0, 0, {
      name: 'ConfigureNotify',
      wid: handle,
      wid1: handle,
      aboveSibling: 0,
      x: destX,
      y: destY,
      width: size.width,
      height: size.height,
      borderWidth: 0,
      overrideRedirect: 0,
    })
  }
}
