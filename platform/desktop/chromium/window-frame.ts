import type { Rectangle, Size } from '../contract'
import { Listeners } from '../listeners'

/** What the desktop should show of a window; the layer's own record, from which all questions are answered. */
export interface FrameState {
  bounds: Rectangle
  isVisible: boolean
  isMinimized: boolean
  isMaximized: boolean
  isFullScreen: boolean
  isResizable: boolean
  minimumSize: Size
  isAlwaysOnTop: boolean
  isOnAllWorkspaces: boolean
  skipsTaskbar: boolean
  isFocusable: boolean
  ignoresMouse: boolean
  shape: Rectangle[] | null
}

/** What the user or the desktop did to the window. */
export class FrameEvents {
  readonly changed = new Listeners<[Partial<FrameState>]>()
  readonly focused = new Listeners()
  readonly blurred = new Listeners()
}

/** The window on a screen, if there is a screen. */
export interface WindowFrame {
  readonly events: FrameEvents
  readonly handle: number
  apply(state: FrameState, changed: ReadonlySet<keyof FrameState>): void
  focus(): void
  raise(): void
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

  #blur(): void {
    HeadlessFrame.#focused = null
    this.events.blurred.emit()
  }
}
