/// <reference path="../../x11/x11.d.ts" />
import x11, { type XEvent } from 'x11'
import type { X11Connection } from '../../x11/connection'
import { changesFocus } from '../../x11/focus-events'
import { outlineOf, type RoundedBox, wholePixels } from '../../x11/outline'
import type { Rectangle } from '../contract'
import type { Compositor } from './compositor'
import { FrameEvents, type FrameState, type WindowFrame } from './window-frame'

export interface ShapeExtension {
  Op: { Set: number }
  Kind: { Bounding: number; Input: number }
  Rectangles(op: number, kind: number, window: number, x: number, y: number, boxes: number[][]): void
  SelectInput(window: number, isWanted: 0 | 1): void
  Mask(op: number, kind: number, window: number, x: number, y: number, bitmap: 0): void
}

const ATOMS = [
  'WM_STATE',
  'WM_PROTOCOLS',
  'WM_DELETE_WINDOW',
  'WM_TAKE_FOCUS',
  '_MOTIF_WM_HINTS',
  '_NET_WM_NAME',
  'UTF8_STRING',
  '_NET_WM_ICON',
  '_NET_WM_OPAQUE_REGION',
  '_NET_WM_PID',
  '_NET_WM_PING',
  'WM_NORMAL_HINTS',
  'WM_CHANGE_STATE',
  '_NET_ACTIVE_WINDOW',
  '_NET_CURRENT_DESKTOP',
  '_NET_WM_DESKTOP',
  '_NET_FRAME_EXTENTS',
  '_NET_SUPPORTING_WM_CHECK',
  '_NET_WM_STATE',
  '_NET_WM_STATE_ABOVE',
  '_NET_WM_STATE_FULLSCREEN',
  '_NET_WM_STATE_HIDDEN',
  '_NET_WM_STATE_MAXIMIZED_HORZ',
  '_NET_WM_STATE_MAXIMIZED_VERT',
  '_NET_WM_STATE_SKIP_TASKBAR',
  '_NET_WM_STATE_MODAL',
  '_NET_WM_MOVERESIZE',
  '_NET_WM_USER_TIME',
  '_NET_WM_USER_TIME_WINDOW',
  '_NET_WM_WINDOW_OPACITY',
  '_NET_WM_WINDOW_TYPE',
  '_NET_WM_WINDOW_TYPE_DIALOG',
] as const

export type Atoms = Record<(typeof ATOMS)[number], number>

export async function readAtoms(connection: X11Connection): Promise<Atoms> {
  const entries = ATOMS.map(async name => [name, await connection.atom(name)])
  return Object.fromEntries(await Promise.all(entries))
}

/** What all windows on an X display share, such as the connection to it. */
export interface FrameDisplay {
  connection: X11Connection
  shape: ShapeExtension
  atoms: Atoms
  compositor: Compositor
  /** Device pixels per page pixel. */
  scale: number
}

export const LARGEST_PROPERTY = 50_000

const NO_PIXMAP = 0
const FROM_OTHER_WINDOW = 3

/**
 * The shape of a window that shows nothing: a pixel outside of it. Some window managers take an empty shape
 * for none, and show the whole window.
 */
const NOTHING = [{ x: -1, y: -1, width: 1, height: 1 }]

/** Converts a rectangle into the form that extensions of the X server take. */
export const toRow = ({ x, y, width, height }: Rectangle) => [x, y, width, height]

/** Encodes numbers as the value of an X11 property. */
export const words = (values: number[]) => Buffer.from(Int32Array.from(values).buffer)

/**
 * Limits the visible part of a window, or the part that takes clicks (`kind`), to these boxes in device
 * pixels; `null` for the whole window.
 */
export function cutWindow(
  { Op, Rectangles, Mask }: ShapeExtension,
  window: number,
  kind: number,
  boxes: Rectangle[] | null,
): void {
  if (boxes) Rectangles(Op.Set, kind, window, 0, 0, (boxes.length ? boxes : NOTHING).map(toRow))
  else Mask(Op.Set, kind, window, 0, 0, 0)
}

/** Hides a window, and tells the window manager to release it: hiding alone isn't enough for that. */
export function withdraw({ client, root }: X11Connection, window: number): void {
  client.UnmapWindow(window)
  const { SubstructureNotify, SubstructureRedirect } = x11.eventMask
  client.SendEvent(root, 0, SubstructureNotify! | SubstructureRedirect!, {
    name: 'UnmapNotify',
    event: root,
    wid: window,
    fromConfigure: 0,
  })
}

/** One of the application's windows on an X display. */
export abstract class X11Frame implements WindowFrame {
  readonly events = new FrameEvents()
  readonly handle: number
  protected readonly connection: X11Connection
  protected readonly shape: ShapeExtension
  protected readonly atoms: Atoms
  protected readonly scale: number

  constructor(window: number, { connection, shape, atoms, scale }: FrameDisplay) {
    this.handle = window
    this.scale = scale
    this.connection = connection
    this.shape = shape
    this.atoms = atoms
    const { StructureNotify, FocusChange, PropertyChange } = x11.eventMask
    this.client.ChangeWindowAttributes(window, {
      eventMask: StructureNotify! | FocusChange! | PropertyChange!,
      // No background: the X server would fill newly exposed areas with a colour of the desktop until the
      // page has drawn them.
      backgroundPixmap: NO_PIXMAP,
    })
    shape.SelectInput(window, 1)
    const stop = connection.onEvent(event => {
      if ((event.wid ?? event.window) !== window || (event.event ?? window) !== window) return
      if (event.name === 'DestroyNotify') {
        stop()
        this.released()
      } else this.receive(event)
    })
  }

  abstract apply(state: FrameState, changed: ReadonlySet<keyof FrameState>): void
  abstract focus(): void

  focusPage(): void {}

  requestFocus(): void {}

  repeatSize(): void {}

  pull(_start: { x: number; y: number }): void {}

  stayAbove(_owner: number, _isModal: boolean): void {}

  nameHost(_host: string): void {}

  addView(_view: WindowFrame): void {
    throw new Error('This window takes no views')
  }

  raise(): void {
    this.client.RaiseWindow(this.outer)
  }

  lower(): void {
    this.client.LowerWindow(this.outer)
  }

  /** The window that is moved, cut to shape and stacked. For a view, this is its holder. */
  protected get outer(): number {
    return this.handle
  }

  protected get client() {
    return this.connection.client
  }

  /** Called when the window was closed. */
  protected released(): void {}

  protected receive(event: XEvent): void {
    if (event.name === 'FocusIn' && changesFocus(event)) this.events.focused.emit()
    if (event.name === 'FocusOut' && changesFocus(event)) this.events.blurred.emit()
  }

  /** Sends the browser a focus event that the X server doesn't send, or that the browser has ignored. */
  protected tellBrowser(name: 'FocusIn' | 'FocusOut'): void {
    this.client.SendEvent(this.handle, 0, 0, { name, wid: this.handle, detail: FROM_OTHER_WINDOW, mode: 0 })
  }

  /**
   * Limits the visible part of the window, or the part that takes clicks (`kind`), to these boxes in page
   * pixels; `null` for the whole window.
   */
  protected cut(kind: number, boxes: RoundedBox[] | null): void {
    cutWindow(this.shape, this.outer, kind, boxes && wholePixels(outlineOf(boxes, this.scale)))
  }

  protected place(bounds: Rectangle): void {
    this.client.ConfigureWindow(this.outer, { ...this.toDisplay(bounds) })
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
