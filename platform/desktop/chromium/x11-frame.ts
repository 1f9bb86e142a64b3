/// <reference path="../../x11/x11.d.ts" />
import x11, { type XEvent } from 'x11'
import type { X11Connection } from '../../x11/connection'
import type { Rectangle } from '../contract'
import { NO_MARGINS, pageBounds, withFrame, withoutFrame } from './frame-margins'
import { FrameEvents, type FrameState, type WindowFrame } from './window-frame'
import { readMargins } from './x11-margins'

export interface ShapeExtension {
  Op: { Set: number }
  Kind: { Bounding: number; Input: number }
  Rectangles(op: number, kind: number, window: number, x: number, y: number, rectangles: number[][]): void
  SelectInput(window: number, isWanted: 0 | 1): void
  Mask(op: number, kind: number, window: number, x: number, y: number, bitmap: 0): void
}

const ATOMS = [
  'WM_STATE',
  'WM_NORMAL_HINTS',
  'WM_CHANGE_STATE',
  '_NET_ACTIVE_WINDOW',
  '_NET_FRAME_EXTENTS',
  '_NET_WM_STATE',
  '_NET_WM_STATE_ABOVE',
  '_NET_WM_STATE_FULLSCREEN',
  '_NET_WM_STATE_HIDDEN',
  '_NET_WM_STATE_MAXIMIZED_HORZ',
  '_NET_WM_STATE_MAXIMIZED_VERT',
  '_NET_WM_STATE_SKIP_TASKBAR',
  '_NET_WM_STATE_MODAL',
  '_NET_WM_USER_TIME',
] as const

type Atoms = Record<(typeof ATOMS)[number], number>

export async function readAtoms(connection: X11Connection): Promise<Atoms> {
  const entries = ATOMS.map(async name => [name, await connection.atom(name)])
  return Object.fromEntries(await Promise.all(entries))
}

/** One of the browser's windows on an X display. */
abstract class X11Frame implements WindowFrame {
  readonly events = new FrameEvents()
  readonly handle: number
  protected readonly connection: X11Connection
  protected readonly shape: ShapeExtension
  protected readonly atoms: Atoms
  protected readonly scale: number

  /** `scale` is how many pixels of the display make one of the page. */
  constructor(window: number, connection: X11Connection, shape: ShapeExtension, atoms: Atoms, scale: number) {
    this.handle = window
    this.scale = scale
    this.connection = connection
    this.shape = shape
    this.atoms = atoms
    const { StructureNotify, FocusChange, PropertyChange } = x11.eventMask
    this.client.ChangeWindowAttributes(window, {
      eventMask: StructureNotify! | FocusChange! | PropertyChange!,
    })
    shape.SelectInput(window, 1)
    const stop = connection.onEvent(event => {
      if ((event.wid ?? event.window) !== window || (event.event ?? window) !== window) return
      if (event.name === 'DestroyNotify') stop()
      else this.receive(event)
    })
  }

  abstract apply(state: FrameState, changed: ReadonlySet<keyof FrameState>): void
  abstract focus(): void

  follow(_owner: number, _isModal: boolean): void {}

  raise(): void {
    this.client.RaiseWindow(this.handle)
  }

  protected get client() {
    return this.connection.client
  }

  protected receive({ name, mode, detail }: XEvent): void {
    // A grabbed keyboard or pointer, as for a menu, leaves the focus where it is.
    if (mode === 1 || mode === 2 || detail === 5) return
    if (name === 'FocusIn') this.events.focused.emit()
    if (name === 'FocusOut') this.events.blurred.emit()
  }

  /** Null for the whole window. */
  protected cut(kind: number, boxes: Rectangle[] | null): void {
    const { Op, Rectangles, Mask } = this.shape
    const rectangles = boxes?.map(box => {
      const { x, y, width, height } = this.toDisplay(box)
      return [x, y, width, height]
    })
    if (rectangles) Rectangles(Op.Set, kind, this.handle, 0, 0, rectangles)
    else Mask(Op.Set, kind, this.handle, 0, 0, 0)
  }

  protected place(bounds: Rectangle): void {
    this.client.ConfigureWindow(this.handle, { ...this.toDisplay(bounds) })
  }

  protected toDisplay = (bounds: Rectangle) => scaled(bounds, this.scale)
  protected fromDisplay = (bounds: Rectangle) => scaled(bounds, 1 / this.scale)
}

function scaled({ x, y, width, height }: Rectangle, scale: number): Rectangle {
  return {
    x: Math.round(x * scale),
    y: Math.round(y * scale),
    width: Math.round(width * scale),
    height: Math.round(height * scale),
  }
}

const NO_PIXMAP = 0

/** Above all others, without a frame; the window manager knows nothing of it, so the focus stays where it is. */
export class OverlayFrame extends X11Frame {
  #focusBefore: Promise<number> | null = null
  #boxes: Rectangle[] | null = null

  apply(state: FrameState, changed: ReadonlySet<keyof FrameState>): void {
    const { Kind } = this.shape
    this.#boxes = state.shape
    if (changed.has('bounds')) this.place(state.bounds)
    if (changed.has('shape')) this.cut(Kind.Bounding, state.shape)
    if (changed.has('ignoresMouse')) this.cut(Kind.Input, state.ignoresMouse ? [] : null)
    if (changed.has('isVisible')) this.#show(state.isVisible)
    if (!state.isFocusable || !state.isVisible) this.#giveFocusBack()
  }

  focus(): void {
    this.#focusBefore ??= this.connection
      .ask<{ focus: number }>(reply => this.client.GetInputFocus(reply))
      .then(({ focus }) => focus)
    this.client.SetInputFocus(this.handle, 1)
  }

  protected override receive(event: XEvent): void {
    super.receive(event)
    // The user has moved on to a window of their own choice.
    if (event.name === 'FocusOut' && event.mode === 0) this.#focusBefore = null
    // The browser takes the shape away whenever the size changes.
    const isWhole = event.name === 'ShapeNotify' && event.kind === this.shape.Kind.Bounding && !event.shaped
    if (isWhole && this.#boxes) this.cut(this.shape.Kind.Bounding, this.#boxes)
  }

  #show(isVisible: boolean): void {
    if (isVisible) {
      // The server would fill the window with a colour of the desktop's until the page is drawn.
      this.client.ChangeWindowAttributes(this.handle, { backgroundPixmap: NO_PIXMAP })
      this.client.MapWindow(this.handle)
      this.raise()
    } else this.client.UnmapWindow(this.handle)
  }

  /** The application in which the user was typing goes on where it was. */
  #giveFocusBack(): void {
    const before = this.#focusBefore
    this.#focusBefore = null
    before?.then(
      window => window > 1 && this.client.SetInputFocus(window, 1),
      () => {},
    )
  }
}

/** Types of properties, by the numbers that every X server knows. */
const [ATOM_TYPE, CARDINAL_TYPE, SIZE_HINTS_TYPE] = [4, 6, 41]
const words = (values: number[]) => Buffer.from(Int32Array.from(values).buffer)

const HINTS = { position: 1 | 4, size: 2 | 8, minimum: 16, maximum: 32, gravity: 512 }
const STATIC_GRAVITY = 10
const OWN_CHANGE_MS = 250

/** A window with the desktop's own frame. */
export class ManagedFrame extends X11Frame {
  #isMapped = false
  #awaitsFrame = false
  #rereading: NodeJS.Timeout | undefined

  apply(state: FrameState, changed: ReadonlySet<keyof FrameState>): void {
    const placeRules = ['bounds', 'margins', 'isResizable', 'minimumSize'] as const
    if (placeRules.some(rule => changed.has(rule))) {
      this.#hint(state)
      this.place(pageBounds(state))
      this.#rereadLater()
    }
    if (changed.has('shape')) this.cut(this.shape.Kind.Bounding, state.shape)
    if (changed.has('ignoresMouse')) this.cut(this.shape.Kind.Input, state.ignoresMouse ? [] : null)
    if (changed.has('isVisible')) this.#show(state)
    if (!this.#isMapped) return
    if (changed.has('isMinimized') && !changed.has('isVisible')) this.#minimize(state.isMinimized)
    for (const [name, ...atoms] of this.#managedStates()) {
      // The window manager forgets what it was told about a window when that is hidden.
      if (changed.has(name) || (changed.has('isVisible') && state[name]))
        this.#set(Boolean(state[name]), atoms)
    }
  }

  override follow(owner: number, isModal: boolean): void {
    const [transientFor, windowType] = [68, 33] // numbers that every X server knows
    this.client.ChangeProperty(0, this.handle, transientFor, windowType, 32, words([owner]))
    if (!isModal) return
    const { _NET_WM_STATE, _NET_WM_STATE_MODAL } = this.atoms
    this.client.ChangeProperty(0, this.handle, _NET_WM_STATE, ATOM_TYPE, 32, words([_NET_WM_STATE_MODAL]))
  }

  focus(): void {
    // 2 is the word of a task bar: the user's own wish, which no window manager holds back.
    this.#tell(this.handle, this.atoms._NET_ACTIVE_WINDOW, [2, 0, 0])
  }

  protected override receive(event: XEvent): void {
    super.receive(event)
    if (event.name === 'ConfigureNotify' && !this.#rereading) this.#rereadLater(0)
    const { WM_STATE, _NET_WM_STATE, _NET_FRAME_EXTENTS } = this.atoms
    if (event.atom === _NET_FRAME_EXTENTS && this.#awaitsFrame) {
      this.#takeFrame().catch(() => {})
    }
    if (event.name === 'PropertyNotify' && (event.atom === WM_STATE || event.atom === _NET_WM_STATE)) {
      // The window may have gone meanwhile.
      this.#tellWhenRead(this.#readState())
    }
  }

  #managedStates(): [keyof FrameState, ...number[]][] {
    const { atoms } = this
    return [
      ['isAlwaysOnTop', atoms._NET_WM_STATE_ABOVE],
      ['skipsTaskbar', atoms._NET_WM_STATE_SKIP_TASKBAR],
      ['isFullScreen', atoms._NET_WM_STATE_FULLSCREEN],
      ['isMaximized', atoms._NET_WM_STATE_MAXIMIZED_HORZ, atoms._NET_WM_STATE_MAXIMIZED_VERT],
    ]
  }

  #show(state: FrameState): void {
    const { atoms, client, handle } = this
    if (state.isVisible) {
      // "Not because of the user": whether the window also gets the focus is said apart.
      client.ChangeProperty(0, handle, atoms._NET_WM_USER_TIME, CARDINAL_TYPE, 32, words([0]))
      client.ChangeWindowAttributes(handle, { overrideRedirect: 0 })
      client.MapWindow(handle)
      this.place(pageBounds(state))
      this.#rereadLater()
    } else {
      client.UnmapWindow(handle)
      // The window manager lets a window go when it hears this.
      const { SubstructureNotify, SubstructureRedirect } = x11.eventMask
      client.SendEvent(this.connection.root, 0, SubstructureNotify! | SubstructureRedirect!, {
        name: 'UnmapNotify',
        event: this.connection.root,
        wid: handle,
        fromConfigure: 0,
      })
    }
    this.#isMapped = state.isVisible
    this.#awaitsFrame = state.isVisible
  }

  #hint(state: FrameState): void {
    const { isResizable, minimumSize, margins } = state
    const place = this.toDisplay(pageBounds(state))
    const { x, y, width, height } = place
    const smallest = isResizable ? this.toDisplay({ x, y, ...withoutFrame(minimumSize, margins) }) : place
    const largest = isResizable ? { width: 0, height: 0 } : place
    const flags =
      HINTS.position | HINTS.size | HINTS.minimum | HINTS.gravity | (isResizable ? 0 : HINTS.maximum)
    const sizes = [smallest.width, smallest.height, largest.width, largest.height]
    const hints = [flags, x, y, width, height, ...sizes, 0, 0, 0, 0, 0, 0, 0, 0, STATIC_GRAVITY]
    this.client.ChangeProperty(0, this.handle, this.atoms.WM_NORMAL_HINTS, SIZE_HINTS_TYPE, 32, words(hints))
  }

  #minimize(isMinimized: boolean): void {
    if (isMinimized) this.#tell(this.handle, this.atoms.WM_CHANGE_STATE, [3])
    else this.client.MapWindow(this.handle)
  }

  #set(isOn: boolean, [first = 0, second = 0]: number[]): void {
    this.#tell(this.handle, this.atoms._NET_WM_STATE, [isOn ? 1 : 0, first, second, 1])
  }

  #tell(window: number, message: number, data: number[]): void {
    this.client.SendClientMessage(this.connection.root, window, message, 32, data)
  }

  /** While the window manager carries out our own wish, what it reports on the way there is old news. */
  #rereadLater(delay = OWN_CHANGE_MS): void {
    clearTimeout(this.#rereading)
    this.#rereading = setTimeout(() => {
      this.#rereading = undefined
      this.#tellWhenRead(this.#readBounds())
    }, delay).unref()
  }

  /** The window may go before its answer comes. */
  #tellWhenRead(read: Promise<Partial<FrameState>>): void {
    read.then(
      change => this.#isMapped && this.events.changed.emit(change),
      () => {},
    )
  }

  async #takeFrame(): Promise<void> {
    const margins = await this.#readMargins()
    if (!margins || !this.#awaitsFrame) return
    this.#awaitsFrame = false
    this.events.framed.emit(margins)
  }

  #readMargins() {
    return readMargins(this.connection, this.handle, this.atoms._NET_FRAME_EXTENTS, this.scale)
  }

  async #readBounds(): Promise<Partial<FrameState>> {
    const { client, connection, handle } = this
    const [size, { destX, destY }, margins] = await Promise.all([
      connection.ask<{ width: number; height: number }>(reply => client.GetGeometry(handle, reply)),
      connection.ask<{ destX: number; destY: number }>(reply =>
        client.TranslateCoordinates(handle, connection.root, 0, 0, reply),
      ),
      this.#readMargins(),
    ])
    const { x, y, ...page } = this.fromDisplay({ x: destX, y: destY, ...size })
    const { left, top } = margins ?? NO_MARGINS
    return { bounds: { x: x - left, y: y - top, ...withFrame(page, margins ?? NO_MARGINS) } }
  }

  async #readState(): Promise<Partial<FrameState>> {
    const { atoms, connection, client, handle } = this
    const { data } = await connection.ask<{ data: Buffer }>(reply =>
      client.GetProperty(0, handle, atoms._NET_WM_STATE, 0, 0, 64, reply),
    )
    const states = new Set(
      Array.from({ length: data.length / 4 }, (_, index) => data.readUInt32LE(index * 4)),
    )
    return {
      isMinimized: states.has(atoms._NET_WM_STATE_HIDDEN),
      isMaximized: states.has(atoms._NET_WM_STATE_MAXIMIZED_VERT),
      isFullScreen: states.has(atoms._NET_WM_STATE_FULLSCREEN),
    }
  }
}
