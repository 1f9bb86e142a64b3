import type { XEvent } from 'x11'
import type { Rectangle } from '../contract'
import { NO_MARGINS, pageBounds, withFrame, withoutFrame } from './frame-margins'
import type { FrameState } from './window-frame'
import { LARGEST_PROPERTY, withdraw, words, X11Frame } from './x11-frame'
import { readMargins } from './x11-margins'

/** Predefined atoms for the types of properties, the same on every X server. */
const [ATOM_TYPE, CARDINAL_TYPE, SIZE_HINTS_TYPE] = [4, 6, 41]

const HINTS = { position: 1 | 4, size: 2 | 8, minimum: 16, maximum: 32, gravity: 512 }
const STATIC_GRAVITY = 10
const ALL_DESKTOPS = 0xffffffff
/** The buttons of the mouse, without those that stand for turning its wheel. */
const HELD_BUTTONS = 0x700
const OWN_CHANGE_MS = 250
/** Longer titles are cut: no window shows more characters. */
const LONGEST_TITLE = 300

/** A window with the desktop's own frame. */
export class ManagedFrame extends X11Frame {
  #isMapped = false
  #page: Rectangle | null = null
  #expectedMargins = NO_MARGINS
  #awaitsFrame = false
  #wasMinimized = false
  #mayMissFocus = false
  #rereading: NodeJS.Timeout | undefined
  /** Set while a mouse button is held: looks again whether the user has finished dragging the window. */
  #awaitingRest: NodeJS.Timeout | undefined
  /** The bounds that were last reported as `moved`, as JSON. */
  #restedAt = ''
  #host = ''
  #title = ''
  #writtenTitle = Buffer.alloc(0)

  apply(state: FrameState, changed: ReadonlySet<keyof FrameState>): void {
    const placeRules = ['bounds', 'margins', 'isResizable', 'minimumSize'] as const
    if (placeRules.some(rule => changed.has(rule))) {
      this.#hint(state)
      this.#expectedMargins = state.margins
      this.#page = pageBounds(state)
      this.place(this.#page)
      this.#rereadLater()
    }
    if (changed.has('shape')) this.cut(this.shape.Kind.Bounding, state.shape)
    if (changed.has('ignoresMouse')) this.cut(this.shape.Kind.Input, state.ignoresMouse ? [] : null)
    if (changed.has('isVisible')) this.#show(state)
    if (!this.#isMapped) return
    if (changed.has('isMinimized') && !changed.has('isVisible')) this.#minimize(state.isMinimized)
    for (const [name, ...atoms] of this.#managedStates()) {
      // Set full screen and similar states again when the window reappears: hidden windows lose them.
      if (changed.has(name) || (changed.has('isVisible') && state[name]))
        this.#set(Boolean(state[name]), atoms)
    }
  }

  override stayAbove(owner: number, isModal: boolean): void {
    const [transientFor, windowType] = [68, 33] // numbers that every X server knows
    this.client.ChangeProperty(0, this.handle, transientFor, windowType, 32, words([owner]))
    if (!isModal) return
    const { _NET_WM_STATE, _NET_WM_STATE_MODAL, _NET_WM_WINDOW_TYPE, _NET_WM_WINDOW_TYPE_DIALOG } = this.atoms
    const properties = [
      [_NET_WM_STATE, _NET_WM_STATE_MODAL],
      [_NET_WM_WINDOW_TYPE, _NET_WM_WINDOW_TYPE_DIALOG],
    ] as const
    for (const [property, value] of properties) {
      this.client.ChangeProperty(0, this.handle, property, ATOM_TYPE, 32, words([value]))
    }
  }

  override nameHost(host: string): void {
    if (host === this.#host) return
    this.#host = host
    this.#writeTitle()
  }

  focus(): void {
    // Ask for the focus as a task bar does (2), on behalf of the user: no window manager refuses that.
    this.#tell(this.handle, this.atoms._NET_ACTIVE_WINDOW, [2, 0, 0])
  }

  /**
   * Moves the window from another virtual desktop to the one that the user sees. Resolves to whether it has
   * moved.
   */
  protected async comeToUser(): Promise<boolean> {
    const { _NET_CURRENT_DESKTOP, _NET_WM_DESKTOP } = this.atoms
    const [current, own] = await Promise.all([
      this.#readNumber(this.connection.root, _NET_CURRENT_DESKTOP),
      this.#readNumber(this.handle, _NET_WM_DESKTOP),
    ])
    const isElsewhere = current !== null && own !== null && own !== ALL_DESKTOPS && own !== current
    if (isElsewhere) this.#tell(this.handle, _NET_WM_DESKTOP, [current, 2])
    return isElsewhere
  }

  async #readNumber(window: number, property: number): Promise<number | null> {
    const { data } = await this.connection.ask<{ data: Buffer }>(reply =>
      this.client.GetProperty(0, window, property, 0, 0, 1, reply),
    )
    return data.length === 4 ? data.readUInt32LE() : null
  }

  protected override receive(event: XEvent): void {
    super.receive(event)
    if (event.name === 'FocusIn' && this.#mayMissFocus) this.#repeatFocus().catch(() => {})
    if (event.name === 'ConfigureNotify' && !this.#rereading) this.#rereadLater(0)
    // The window manager has released a hidden window, and may have kept its last changes of position and
    // size to itself. Set them again: otherwise the page would get its new size only when the window is
    // shown.
    if (event.name === 'ReparentNotify' && !this.#isMapped && this.#page) this.place(this.#page)
    const { WM_STATE, _NET_WM_STATE, _NET_WM_NAME, _NET_FRAME_EXTENTS } = this.atoms
    if (event.atom === _NET_WM_NAME && this.#host) this.#takeTitle().catch(() => {})
    if (event.atom === _NET_FRAME_EXTENTS && this.#awaitsFrame) {
      this.#takeFrame().catch(() => {})
    }
    if (event.name === 'PropertyNotify' && (event.atom === WM_STATE || event.atom === _NET_WM_STATE)) {
      this.#tellWhenRead(this.#readState())
    }
  }

  /**
   * Puts the site's host in front of the window's title again: the browser writes the title anew whenever the
   * page changes it.
   */
  async #takeTitle(): Promise<void> {
    const { client, connection, handle, atoms } = this
    const { data } = await connection.ask<{ data: Buffer }>(reply =>
      client.GetProperty(0, handle, atoms._NET_WM_NAME, 0, 0, LARGEST_PROPERTY, reply),
    )
    if (data.equals(this.#writtenTitle)) return
    this.#title = data.toString().slice(0, LONGEST_TITLE)
    this.#writeTitle()
  }

  #writeTitle(): void {
    const { _NET_WM_NAME, UTF8_STRING } = this.atoms
    this.#writtenTitle = Buffer.from(`${this.#host} – ${this.#title}`)
    this.client.ChangeProperty(0, this.handle, _NET_WM_NAME, UTF8_STRING, 8, this.#writtenTitle)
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
      // A user time of 0 tells the window manager not to focus the window: `focus` asks for that separately.
      client.ChangeProperty(0, handle, atoms._NET_WM_USER_TIME, CARDINAL_TYPE, 32, words([0]))
      client.ChangeWindowAttributes(handle, { overrideRedirect: 0 })
      client.MapWindow(handle)
      // Tell the browser that the focus has come and gone: until then it takes a new window for focused.
      this.tellBrowser('FocusIn')
      this.tellBrowser('FocusOut')
      this.place(pageBounds(state))
      this.#rereadLater()
    } else {
      // Tell the browser that the window loses the focus: it ignores that when a window is hidden, and the
      // page would go on as if it were focused.
      this.tellBrowser('FocusOut')
      withdraw(this.connection, handle)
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
    else this.focus()
  }

  #set(isOn: boolean, [first = 0, second = 0]: number[]): void {
    this.#tell(this.handle, this.atoms._NET_WM_STATE, [isOn ? 1 : 0, first, second, 1])
  }

  #tell(window: number, message: number, data: number[]): void {
    this.client.SendClientMessage(this.connection.root, window, message, 32, data)
  }

  /**
   * Sends the focus to the browser again after the window was minimised. The browser ignores a focus event
   * while it still believes the window to be minimised. That event may come before the window manager reports
   * that the window is back, or after.
   */
  async #repeatFocus(): Promise<void> {
    const { focus } = await this.connection.ask<{ focus: number }>(reply => this.client.GetInputFocus(reply))
    if (focus !== this.handle || !this.#mayMissFocus) return
    this.#mayMissFocus = false
    this.tellBrowser('FocusOut')
    this.tellBrowser('FocusIn')
  }

  /**
   * Reads the window's bounds after a delay: while the window manager applies a change of the application, it
   * reports outdated bounds.
   */
  #rereadLater(delay = OWN_CHANGE_MS): void {
    clearTimeout(this.#rereading)
    this.#rereading = setTimeout(() => {
      this.#rereading = undefined
      this.#tellBounds()
    }, delay).unref()
  }

  #tellBounds(): void {
    // Errors are ignored: the window may close before its bounds are read.
    this.#readAndTellBounds().catch(() => {})
  }

  async #readAndTellBounds(): Promise<void> {
    const [bounds, isHeld] = await Promise.all([this.#readBounds(), this.isButtonHeld()])
    if (!this.#isMapped) return
    this.events.changed.emit({ bounds })
    const place = JSON.stringify(bounds)
    clearTimeout(this.#awaitingRest)
    if (isHeld) this.#awaitingRest = setTimeout(() => this.#tellBounds(), OWN_CHANGE_MS).unref()
    else if (place !== this.#restedAt) {
      this.#restedAt = place
      this.events.moved.emit()
    }
  }

  protected async isButtonHeld(): Promise<boolean> {
    const { client, connection } = this
    const { keyMask } = await connection.ask<{ keyMask: number }>(reply =>
      client.QueryPointer(connection.root, reply),
    )
    return (keyMask & HELD_BUTTONS) !== 0
  }

  /** Reports the window's state once it has been read, unless the window is hidden or closed by then. */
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

  async #readBounds(): Promise<Rectangle> {
    const { client, connection, handle } = this
    const [size, { destX, destY }, reported] = await Promise.all([
      connection.ask<{ width: number; height: number }>(reply => client.GetGeometry(handle, reply)),
      connection.ask<{ destX: number; destY: number }>(reply =>
        client.TranslateCoordinates(handle, connection.root, 0, 0, reply),
      ),
      this.#readMargins(),
    ])
    const { x, y, ...page } = this.fromDisplay({ x: destX, y: destY, ...size })
    // A busy window manager may not have put its frame around the window yet.
    const isBare = this.#awaitsFrame && !reported?.top
    const margins = (isBare ? this.#expectedMargins : reported) ?? NO_MARGINS
    return { x: x - margins.left, y: y - margins.top, ...withFrame(page, margins) }
  }

  async #readState(): Promise<Partial<FrameState>> {
    const { atoms, connection, client, handle } = this
    const { data } = await connection.ask<{ data: Buffer }>(reply =>
      client.GetProperty(0, handle, atoms._NET_WM_STATE, 0, 0, 64, reply),
    )
    const states = new Set(
      Array.from({ length: data.length / 4 }, (_, index) => data.readUInt32LE(index * 4)),
    )
    const isMinimized = states.has(atoms._NET_WM_STATE_HIDDEN)
    if (this.#wasMinimized && !isMinimized) this.#mayMissFocus = true
    this.#wasMinimized = isMinimized
    if (this.#mayMissFocus) await this.#repeatFocus()
    return {
      isMinimized,
      isMaximized: states.has(atoms._NET_WM_STATE_MAXIMIZED_VERT),
      isFullScreen: states.has(atoms._NET_WM_STATE_FULLSCREEN),
    }
  }
}
