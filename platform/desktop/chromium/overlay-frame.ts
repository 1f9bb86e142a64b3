import type { XEvent } from 'x11'
import { watchDismissal } from '../../x11/dismissal'
import { isInsideWayland } from '../../x11/wayland'
import type { Rectangle } from '../contract'
import { OverlayOutline } from './overlay-outline'
import { WaylandFocus } from './wayland-focus'
import type { FrameState } from './window-frame'
import { type FrameDisplay, X11Frame } from './x11-frame'

/**
 * A window without a frame, above all others. The window manager doesn't know it, so the keyboard focus stays
 * where it is when the window appears.
 */
export class OverlayFrame extends X11Frame {
  #focusBefore: Promise<number> | null = null
  #isWanted = false
  #stopWatching: Promise<() => void> | null = null
  readonly #outline: OverlayOutline
  /** Takes the focus from Wayland applications. `null` on X11, where the overlay can do that itself. */
  readonly #waylandFocus = isInsideWayland() ? new WaylandFocus(this.connection, this.atoms) : null
  #bounds: Rectangle | null = null

  constructor(window: number, display: FrameDisplay) {
    super(window, display)
    this.#outline = new OverlayOutline(window, display, () => this.events.outdated.emit())
  }

  apply(state: FrameState, changed: ReadonlySet<keyof FrameState>): void {
    const { Kind } = this.shape
    if (!state.isFocusable || !state.isVisible) this.#returnFocus()
    this.#bounds = state.bounds
    if (changed.has('bounds')) this.place(state.bounds)
    if (changed.has('shape') || changed.has('bounds')) {
      this.#outline.follow(state.shape, this.toDisplay(state.bounds))
    }
    if (changed.has('ignoresMouse')) this.cut(Kind.Input, state.ignoresMouse ? [] : null)
    if (changed.has('isVisible') || changed.has('isScreenLocked')) {
      this.#show(state.isVisible && !state.isScreenLocked)
    }
    if (changed.has('isScreenLocked') && state.isScreenLocked) this.events.dismissed.emit()
  }

  focus(): void {
    this.#focusBefore ??= this.connection
      .ask<{ focus: number }>(reply => this.client.GetInputFocus(reply))
      .then(({ focus }) => focus)
    this.#isWanted = true
    if (this.#waylandFocus && !this.#stopWatching) {
      this.#waylandFocus.fetch().then(
        // Take the focus only if the overlay hasn't closed in the meantime.
        () => this.#isWanted && this.#takeKeys(),
        () => {},
      )
    } else this.#takeKeys()
  }

  #takeKeys(): void {
    this.client.SetInputFocus(this.handle, 1)
    if (!this.#stopWatching) this.#watch()
  }

  protected override released(): void {
    this.#returnFocus()
    this.#outline.end()
  }

  protected override receive(event: XEvent): void {
    super.receive(event)
    // The user has switched to another window: don't give the focus back to the earlier one.
    if (event.name === 'FocusOut' && event.mode === 0) this.#focusBefore = null
    // On a busy computer the window manager may take an overlay over before the application does. It releases
    // the overlay only now, in any position: place it again.
    if (event.name === 'ReparentNotify' && this.#bounds) this.place(this.#bounds)
    // The browser removes the window's shape whenever the size changes: apply the shape again.
    const isWhole = event.name === 'ShapeNotify' && event.kind === this.shape.Kind.Bounding && !event.shaped
    if (isWhole) this.#outline.repeat()
    if (event.atom === this.atoms._NET_WM_OPAQUE_REGION) this.#outline.removeOpaqueRegion()
  }

  #show(isVisible: boolean): void {
    if (isVisible) {
      this.client.MapWindow(this.handle)
      this.raise()
    } else this.client.UnmapWindow(this.handle)
  }

  #watch(): void {
    // Ignore the events of an earlier `watchDismissal`: if it was stopped while it was starting, it can still
    // report that the user leaves the overlay.
    const isCurrent = () => this.#stopWatching === started
    const started = watchDismissal(this.handle, this.connection.name, {
      dismissed: () => isCurrent() && this.events.dismissed.emit(),
      reached: () => isCurrent() && this.focus(),
    })
    this.#stopWatching = started
    started.catch(() => {})
  }

  /** Gives the keyboard focus back to the window in which the user was typing before. */
  #returnFocus(): void {
    this.#isWanted = false
    const before = this.#waylandFocus?.isBorrowing ? null : this.#focusBefore
    this.#focusBefore = null
    before?.then(
      window => window > 1 && this.client.SetInputFocus(window, 1),
      () => {},
    )
    this.#stopWatching?.then(
      stop => stop(),
      () => {},
    )
    this.#stopWatching = null
    this.#waylandFocus?.giveBack().catch(() => {})
  }
}
