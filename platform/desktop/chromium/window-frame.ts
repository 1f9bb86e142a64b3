import type { Rectangle, RoundedRectangle, Size } from '../contract'
import { Listeners } from '../listeners'
import { type FrameMargins, NO_MARGINS } from './frame-margins'

/**
 * `bare`: its page has the title bar. `overlay`: above all others, and the window manager knows nothing of it. `stage`: one
 * without a frame that takes views. `view`: a page in a part of a stage.
 */
export type WindowKind = 'common' | 'bare' | 'overlay' | 'stage' | 'view'

/** What the desktop should show of a window; the layer's own record, from which all questions are answered. */
export interface FrameState {
  /** With the frame. */
  bounds: Rectangle
  margins: FrameMargins
  isVisible: boolean
  /** Not every locker lies above an overlay. */
  isScreenLocked: boolean
  isMinimized: boolean
  isMaximized: boolean
  isFullScreen: boolean
  isResizable: boolean
  isMaximizable: boolean
  minimumSize: Size
  isAlwaysOnTop: boolean
  skipsTaskbar: boolean
  isFocusable: boolean
  ignoresMouse: boolean
  shape: RoundedRectangle[] | null
  /** Seen on a stage and in a view while the page has no picture. */
  backgroundColor: string | null
  hasPicture: boolean
  /** Of a view: a still of its page stands in the place of the browser's window. */
  isStill: boolean
}

/** A common window, visible. */
export function plainState(bounds: Rectangle): FrameState {
  return {
    bounds,
    margins: NO_MARGINS,
    isVisible: true,
    isScreenLocked: false,
    isMinimized: false,
    isMaximized: false,
    isFullScreen: false,
    isResizable: true,
    isMaximizable: true,
    minimumSize: { width: 0, height: 0 },
    isAlwaysOnTop: false,
    skipsTaskbar: false,
    isFocusable: true,
    ignoresMouse: false,
    shape: null,
    backgroundColor: null,
    hasPicture: true,
    isStill: false,
  }
}

export function applyWhole(frame: WindowFrame, state: FrameState): void {
  frame.apply(state, new Set(Object.keys(state) as (keyof FrameState)[]))
}

/** Puts the wanted values into the record and names those that are new. */
export function takeOver(state: FrameState, wanted: Partial<FrameState>): Set<keyof FrameState> {
  const changed = (Object.keys(wanted) as (keyof FrameState)[]).filter(
    key => !isSame(state[key], wanted[key]),
  )
  Object.assign(state, wanted)
  return new Set(changed)
}

/** All values are plain records. */
const isSame = (one: unknown, other: unknown) =>
  one === other || JSON.stringify(one) === JSON.stringify(other)

/** What the user or the desktop did to the window. */
export class FrameEvents {
  readonly changed = new Listeners<[Partial<FrameState>]>()
  /** The window has got a frame, not always the foreseen one. */
  readonly framed = new Listeners<[FrameMargins]>()
  readonly focused = new Listeners()
  readonly blurred = new Listeners()
  readonly dismissed = new Listeners()
  /** A new window would have smooth edges. */
  readonly outdated = new Listeners()
}

/** The window on a screen, if there is a screen. */
export interface WindowFrame {
  readonly events: FrameEvents
  readonly handle: number
  apply(state: FrameState, changed: ReadonlySet<keyof FrameState>): void
  /** Stays above another window; a modal one holds it. */
  follow(owner: number, isModal: boolean): void
  /** Takes a view in, above all others. */
  hold(view: WindowFrame): void
  /** For a page that has just begun: the browser doesn't always tell it how large its window became meanwhile. */
  repeatSize(): void
  /** Begins the title with it, whatever the page calls itself. */
  nameHost(host: string): void
  focus(): void
  /** Within the window the keys go to its own page, not to a view. */
  focusPage(): void
  /** For a view: it gets the keys of its window, as soon as that has them. */
  lead(): void
  /** Of a view: keeps what is to be seen now for the time in which the page stands still. */
  takeStill?(): Promise<void>
  /** The user pulls the page's title bar from this point of the page on: the window follows until the button is up. */
  pull(start: { x: number; y: number }): void
  raise(): void
  lower(): void
}

/** Without a display the focus goes where the application puts it. */
export class HeadlessFrame implements WindowFrame {
  static #focused: HeadlessFrame | null = null
  readonly events = new FrameEvents()
  readonly handle = 0
  readonly #resize: (size: Size) => Promise<void>

  constructor(resize: (size: Size) => Promise<void>) {
    this.#resize = resize
  }

  apply(state: FrameState, changed: ReadonlySet<keyof FrameState>): void {
    if (changed.has('bounds')) this.#resize(state.bounds).catch(() => {})
    if (HeadlessFrame.#focused === this && (!state.isVisible || state.isMinimized)) this.#blur()
  }

  focus(): void {
    if (HeadlessFrame.#focused === this) return
    const previous = HeadlessFrame.#focused
    if (previous) previous.#blur()
    HeadlessFrame.#focused = this
    this.events.focused.emit()
  }

  raise(): void {}

  lower(): void {}

  repeatSize(): void {}

  follow(): void {}

  nameHost(): void {}

  hold(): void {}

  focusPage(): void {}

  lead(): void {
    this.focus()
  }

  pull(): void {}

  #blur(): void {
    HeadlessFrame.#focused = null
    this.events.blurred.emit()
    this.events.dismissed.emit()
  }
}
