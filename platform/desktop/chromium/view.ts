import type { Rectangle, RoundedRectangle, Size, View, ViewOptions } from '../contract'
import type { ChromiumWebPage } from './web-page'
import { applyWhole, type FrameState, plainState, takeOver, type WindowFrame } from './window-frame'

/** What a view needs from the window that it lies in. */
export interface ViewKeeper {
  /** The place of the window's page on the screen. */
  origin(): { x: number; y: number }
  onRaised(view: ChromiumView): void
  onClosed(view: ChromiumView): void
  /** Closes the page in the browser. */
  discard(view: ChromiumView): void
}

/** A page in a part of a window. Its state is kept here, and applied to the desktop after each change. */
export class ChromiumView implements View {
  readonly page: ChromiumWebPage
  readonly #keeper: ViewKeeper
  readonly #state: FrameState
  #frame: WindowFrame | null = null
  #cornerRadius = 0
  #shape: RoundedRectangle[] | null = null
  #seenBounds: Rectangle | null = null
  #wantsFocus = false
  #isClosed = false

  constructor(page: ChromiumWebPage, options: ViewOptions, keeper: ViewKeeper) {
    const { bounds, show = true, backgroundColor = null } = options
    this.page = page
    this.#keeper = keeper
    this.#state = { ...plainState(bounds), isVisible: show, backgroundColor, hasPicture: false }
    // A page that has loaded counts as painted, too: it may have little to show, such as an empty field.
    for (const hear of [page.onFirstPaint, page.onLoadFinished])
      hear(() => this.#change({ hasPicture: true }))
    page.onGone(() => this.#change({ hasPicture: false }))
  }

  attach(frame: WindowFrame): void {
    this.#frame = frame
    frame.events.changed.add(({ bounds = null }) => {
      this.#seenBounds = bounds
    })
    frame.events.focused.add(() => this.page.reportFocus())
    applyWhole(frame, this.#state)
    if (this.#wantsFocus) frame.requestFocus()
    const stop = this.page.onLoadFinished(() => {
      stop()
      frame.repeatSize()
    })
  }

  bounds(): Rectangle {
    return { ...this.#state.bounds }
  }

  setBounds({ x, y, width, height }: Rectangle): void {
    const { bounds } = this.#state
    const bringsSize = width !== bounds.width || height !== bounds.height
    this.#change({
      bounds: { x, y, width, height },
      ...(bringsSize && { shape: this.#outline({ width, height }) }),
    })
  }

  screenBounds(): Rectangle | null {
    if (!this.#seenBounds || !this.#state.isVisible) return null
    const { x, y } = this.#keeper.origin()
    return { ...this.#seenBounds, x: x + this.#seenBounds.x, y: y + this.#seenBounds.y }
  }

  async isSeenAt(point: { x: number; y: number }): Promise<boolean> {
    return (await this.#frame?.isSeenAt?.(this.toDisplay(point))) ?? false
  }

  /** Converts a point of the page into a point of the screen. */
  toDisplay(point: { x: number; y: number }): { x: number; y: number } {
    const { x, y } = this.#keeper.origin()
    return { x: x + this.#state.bounds.x + point.x, y: y + this.#state.bounds.y + point.y }
  }

  show(): void {
    this.#change({ isVisible: true })
  }

  hide(): void {
    this.#change({ isVisible: false })
  }

  moveToTop(): void {
    this.#keeper.onRaised(this)
    this.raise()
  }

  /** Raises the view without changing the stored order of the views. */
  raise(): void {
    this.#frame?.raise()
  }

  setBackgroundColor(backgroundColor: string): void {
    this.#change({ backgroundColor })
  }

  setCornerRadius(pixels: number): void {
    this.#cornerRadius = pixels
    this.#change({ shape: this.#outline(this.#state.bounds) })
  }

  setShape(boxes: RoundedRectangle[] | null): void {
    this.#shape = boxes
    this.#change({ shape: this.#outline(this.#state.bounds) })
  }

  /** Called when the user has clicked in the view: gives it the keyboard focus. */
  focus(): void {
    this.#frame?.focus()
  }

  /** Called when the application wants the view to get the keyboard focus. */
  requestFocus(): void {
    this.#wantsFocus = true
    this.#frame?.requestFocus()
  }

  /** Takes a still image of what the view shows now. */
  async takeStill(): Promise<void> {
    await this.#frame?.takeStill?.()
  }

  /**
   * Covers the page with a still image while the user answers its question in a dialog of the desktop. The
   * browser opens its own dialog, too, which is wider than most views: the image hides it.
   */
  async standStillWhile<T>(asked: Promise<T>): Promise<T> {
    this.#change({ isStill: true })
    return asked.finally(() => this.#change({ isStill: false }))
  }

  close(): void {
    if (this.#isClosed) return
    // The browser takes a while to close the page: hide it until then.
    this.hide()
    this.#keeper.discard(this)
    this.#forget()
  }

  /** Called when the page was closed. Reports that, unless the application has closed it. */
  markClosed(): void {
    if (this.#isClosed) return
    this.#forget()
    this.page.reportClosed()
  }

  #forget(): void {
    this.#isClosed = true
    this.page.markDestroyed()
    this.#keeper.onClosed(this)
  }

  #outline({ width, height }: Size): RoundedRectangle[] | null {
    const radius = { top: this.#cornerRadius, bottom: this.#cornerRadius }
    return this.#shape ?? (this.#cornerRadius ? [{ x: 0, y: 0, width, height, radius }] : null)
  }

  #change(wanted: Partial<FrameState>): void {
    if (this.#isClosed) return
    const changed = takeOver(this.#state, wanted)
    if (changed.size) this.#frame?.apply(this.#state, changed)
  }
}
