import x11, { type XEvent } from 'x11'
import type { X11Connection } from '../../x11/connection'
import type { Rectangle } from '../contract'
import { Listeners } from '../listeners'
import type { FrameState } from './window-frame'
import { type Atoms, type ShapeExtension, X11Frame } from './x11-frame'

const INPUT_OUTPUT = 1
/** Whoever slides a view moves it with every picture. */
const AT_REST_MS = 100

/**
 * One of the browser's windows in a part of another window. A window of our own holds it: that one keeps its outline
 * whatever the size, and shows a colour until the page has a picture.
 */
export class ViewFrame extends X11Frame {
  /** The keys are to go there, as soon as its window has them. */
  readonly chosen = new Listeners()
  readonly hidden = new Listeners()
  readonly gone = new Listeners()
  readonly #holder: number
  #size = { width: 0, height: 0 }
  #isSeen = false
  #resting: NodeJS.Timeout | undefined

  constructor(window: number, connection: X11Connection, shape: ShapeExtension, atoms: Atoms, scale: number) {
    super(window, connection, shape, atoms, scale)
    const { client, root } = connection
    this.#holder = client.AllocID()
    client.CreateWindow(this.#holder, root, 0, 0, 1, 1, 0, 0, INPUT_OUTPUT, 0, {
      overrideRedirect: 1,
      eventMask: x11.eventMask.StructureNotify!,
    })
    client.ReparentWindow(window, this.#holder, 0, 0)
    // The browser believes that each of its windows gets the keys when it opens.
    this.tellBrowser('FocusIn')
    this.tellBrowser('FocusOut')
    const stop = connection.onEvent(event => {
      if (event.name === 'ConfigureNotify' && event.wid === this.#holder) this.#report(event)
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
    if (changed.has('backgroundColor') && hasColor(state)) {
      const backgroundPixel = Number.parseInt(state.backgroundColor.slice(1, 7), 16)
      client.ChangeWindowAttributes(this.#holder, { backgroundPixel })
    }
    if (changed.has('hasPicture')) this.#map(this.handle, state.hasPicture)
    const isSeen = state.isVisible && (state.hasPicture || hasColor(state))
    if (isSeen !== this.#isSeen) this.#map(this.#holder, isSeen)
    this.#isSeen = isSeen
    if (!state.isVisible) this.hidden.emit()
  }

  focus(): void {
    this.chosen.emit()
    const revertToParent = 2
    this.client.SetInputFocus(this.handle, revertToParent)
  }

  protected override place(bounds: Rectangle): void {
    const { width, height } = this.toDisplay(bounds)
    if (width !== this.#size.width || height !== this.#size.height) {
      this.#size = { width, height }
      this.client.ConfigureWindow(this.handle, this.#size)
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
    this.client.DestroyWindow(this.#holder)
    this.hidden.emit()
    this.gone.emit()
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

/** One with eight digits is a clear one. */
const hasColor = (state: FrameState): state is FrameState & { backgroundColor: string } =>
  state.backgroundColor?.length === 7
