import type { Rectangle, RoundedRectangle, Size } from '../contract'
import { Listeners } from '../listeners'
import { type FrameMargins, NO_MARGINS } from './frame-margins'

/**
 * `common`: has the desktop's frame. `bare`: has no frame, its page draws the title bar. `overlay`: above all
 * others, and unknown to the window manager. `stage`: has no frame and holds views. `view`: a page in a part
 * of a stage.
 */
export type WindowKind = 'common' | 'bare' | 'overlay' | 'stage' | 'view'

/**
 * The wanted state of a window, which the desktop should show. The application's questions about a window are
 * answered from it.
 */
export interface FrameState {
  /** Position and size of the window, including its frame. */
  bounds: Rectangle
  margins: FrameMargins
  isVisible: boolean
  /** Overlays are hidden while the screen is locked: some lock screens would lie below them. */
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
  /** The colour that a stage or a view shows until its page has painted. */
  backgroundColor: string | null
  hasPicture: boolean
  /** True while a view shows a still image of its page instead of the browser's window. */
  isStill: boolean
}

/** The state of a normal, visible window. */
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

/** Writes the wanted values into a window's state, and returns the names of those that have changed. */
export function takeOver(state: FrameState, wanted: Partial<FrameState>): Set<keyof FrameState> {
  const changed = (Object.keys(wanted) as (keyof FrameState)[]).filter(
    key => !isSame(state[key], wanted[key]),
  )
  Object.assign(state, wanted)
  return new Set(changed)
}

/** Compares two values of a window's state, which are all plain data. */
const isSame = (one: unknown, other: unknown) =>
  one === other || JSON.stringify(one) === JSON.stringify(other)

/** Reports what the user or the desktop did to the window, such as moving or focusing it. */
export class FrameEvents {
  readonly changed = new Listeners<[Partial<FrameState>]>()
  /** Emitted when the window has other bounds than before. During a drag only on Wayland, otherwise after it. */
  readonly moved = new Listeners()
  /** Emitted when the window has got its frame, whose margins may differ from the expected ones. */
  readonly framed = new Listeners<[FrameMargins]>()
  readonly focused = new Listeners()
  readonly blurred = new Listeners()
  readonly dismissed = new Listeners()
  /** Emitted when a new window would have smooth edges, but this one can't have them. */
  readonly outdated = new Listeners()
}

/** A window on the screen, or a substitute when there is no display. */
export interface WindowFrame {
  readonly events: FrameEvents
  readonly handle: number
  apply(state: FrameState, changed: ReadonlySet<keyof FrameState>): void
  /** Keeps the window above its owner. A modal window also blocks the owner. */
  stayAbove(owner: number, isModal: boolean): void
  /** Adds a view to the window, above its other views. */
  addView(view: WindowFrame): void
  /**
   * Sends the page its size once more, after it has loaded: the browser doesn't always tell a new page that
   * its window has changed its size.
   */
  repeatSize(): void
  /** Puts a host in front of the window's title, whatever title the page has. */
  nameHost(host: string): void
  focus(): void
  /** Moves the keyboard focus from a view to the window's own page. */
  focusPage(): void
  /** For a view: gives it the keyboard focus as soon as its window has the focus. */
  requestFocus(): void
  /** For a view: takes a still image of its page, to be shown while the page is blocked. */
  takeStill?(): Promise<void>
  /** For a view: whether the user sees it at this point of the screen, with nothing in front of it. */
  isSeenAt?(point: { x: number; y: number }): Promise<boolean>
  /**
   * Lets the window follow the pointer until the mouse button is up. `start` is the point of the page where
   * the user began to drag its title bar.
   */
  pull(start: { x: number; y: number }): void
  raise(): void
  lower(): void
}

/** A window without a display. It gets the focus whenever the application asks for that. */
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

  stayAbove(): void {}

  nameHost(): void {}

  addView(): void {}

  focusPage(): void {}

  requestFocus(): void {
    this.focus()
  }

  pull(): void {}

  #blur(): void {
    HeadlessFrame.#focused = null
    this.events.blurred.emit()
    this.events.dismissed.emit()
  }
}
