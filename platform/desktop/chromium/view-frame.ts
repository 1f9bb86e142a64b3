import x11, { type XEvent } from 'x11'
import type { Rectangle } from '../contract'
import { Listeners } from '../listeners'
import type { FrameState } from './window-frame'
import { type FrameDisplay, words, X11Frame } from './x11-frame'

const INPUT_OUTPUT = 1
const INCLUDE_INFERIORS = 1
const WHITE = 0xffffff
const ATOM_TYPE = 4
/** Whoever slides a view moves it with every picture. */
const AT_REST_MS = 100
/** So long the browser's form can still be seen in the page after its question. */
const DRAWN_AGAIN_MS = 500
/** How the server calls it when the keys pass a window to reach one in it. */
const ON_ITS_WAY = [1, 4]
const isClear = (color: string) => /^#.{6}00$/.test(color)

/**
 * One of the browser's windows in a part of another window. A window of our own holds it: that one keeps its outline
 * whatever the size, and shows a colour until the page has a picture.
 */
export class ViewFrame extends X11Frame {
  /** The keys are to go there, as soon as its window has them. */
  readonly chosen = new Listeners()
  /** The application wants it to get them. */
  readonly wanted = new Listeners()
  readonly hidden = new Listeners()
  readonly gone = new Listeners()
  readonly #holder: number
  #size = { width: 0, height: 0 }
  #hasPicture = false
  #hasStill = false
  /** That of a question which has just been answered. */
  #lastStill: NodeJS.Timeout | undefined
  #color = WHITE
  #isFullScreen = false
  /** The server gives the keys to windows only that can be seen. */
  #holdsKeys = false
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
    // The browser believes that each of its windows gets the keys when it opens.
    this.tellBrowser('FocusIn')
    this.tellBrowser('FocusOut')
    const stop = connection.onEvent(event => {
      if (event.wid !== this.#holder) return
      if (event.name === 'ConfigureNotify') this.#report(event)
      if (event.name === 'FocusOut') this.#holdsKeys = false
      if (event.name === 'FocusIn') this.#holdsKeys = !ON_ITS_WAY.includes(event.detail as number)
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
    // Without a colour what lies below is seen for as long.
    if (changed.has('backgroundColor')) {
      this.#fill(state.backgroundColor)
      // It counts only for what comes to light from now on.
      client.ClearArea(this.#holder, 0, 0, 0, 0, 0)
    }
    if (changed.has('hasPicture') || changed.has('isStill')) {
      this.#hasPicture = state.hasPicture && !state.isStill
      this.#map(this.handle, this.#hasPicture)
      if (this.#hasPicture && this.#holdsKeys) this.focus()
    }
    if (changed.has('isStill') && !state.isStill) {
      this.#hasStill = false
      this.#lastStill = setTimeout(() => this.#dropStill(state), DRAWN_AGAIN_MS).unref()
    }
    if (changed.has('isVisible')) this.#map(this.#holder, state.isVisible)
    if (!state.isVisible) this.hidden.emit()
  }

  focus(): void {
    this.chosen.emit()
    const revertToParent = 2
    this.client.SetInputFocus(this.#hasPicture ? this.handle : this.#holder, revertToParent)
  }

  override lead(): void {
    this.wanted.emit()
  }

  /** It fills the view behind the browser's window. */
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
    // What other windows cover can't be copied.
    client.PolyFillRectangle(still, pen, [0, 0, width, height])
    client.CopyArea(this.#holder, still, pen, 0, 0, 0, 0, width, height)
    client.ChangeWindowAttributes(this.#holder, { backgroundPixmap: still })
    client.FreeGC(pen)
    client.FreePixmap(still)
    // Now it is there, whatever the browser draws next.
    await connection.ask(reply => client.GetInputFocus(reply))
  }

  /** The keys that go to this window of the display are its own. */
  owns(window: number): boolean {
    return window === this.handle || window === this.#holder
  }

  override repeatSize(): void {
    const { width, height } = this.#size
    // What changes nothing the browser keeps to itself.
    this.client.ConfigureWindow(this.handle, { width, height: height + 1 })
    this.#resize()
  }

  protected override receive(event: XEvent): void {
    super.receive(event)
    // The browser has a place of its own in mind for a new window.
    if (event.name === 'ConfigureNotify' && (event.x !== 0 || event.y !== 0)) {
      this.client.ConfigureWindow(this.handle, { x: 0, y: 0 })
    }
    // On a busy machine the window manager got hold of the window first. It lets go of it only now, and puts it among all
    // others.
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

  /** The browser knows its place within the holder only, and opens the menus of its pages by it. */
  tellPlace(): void {
    clearTimeout(this.#resting)
    this.#resting = setTimeout(() => {
      // The view may go meanwhile.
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
   * What a site shows on the full screen fills its view. The browser waits to be told so by a window manager, which knows
   * nothing of this window.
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
    // Its page believes in the change only with another size.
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
