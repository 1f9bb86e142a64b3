/// <reference path="../../x11/x11.d.ts" />
import x11, { type XEvent, type XProperty } from 'x11'
import { X11Connection } from '../../x11/connection'
import { type FindProcess, openProcessFinder } from '../../x11/process-finder'
import { BareFrame } from './bare-frame'
import { windowNameOf } from './browser-habits'
import { Compositor } from './compositor'
import { NO_MARGINS } from './frame-margins'
import { ManagedFrame } from './managed-frame'
import { OverlayFrame } from './overlay-frame'
import { PROFILE_START_ADDRESS } from './page-scripts'
import { StageFrame } from './stage-frame'
import { ViewFrame } from './view-frame'
import type { WindowFrame, WindowKind } from './window-frame'
import { type FrameDisplay, readAtoms, type ShapeExtension, withdraw } from './x11-frame'
import { foreseeMargins } from './x11-margins'

const SITE_WINDOW_NAME = windowNameOf(PROFILE_START_ADDRESS)

const INPUT_OUTPUT = 1
const UNMAPPED = 0
/** Predefined atoms for properties of windows, the same on every X server. */
const [CLASS, TRANSIENT_FOR] = [67, 68]

const FRAMES = {
  common: ManagedFrame,
  bare: BareFrame,
  overlay: OverlayFrame,
  stage: StageFrame,
  view: ViewFrame,
}

export type FrameWindow = (kind: WindowKind) => WindowFrame

interface Expectation {
  name: string
  take(window: number): void
}

/**
 * Finds the windows that the browser opens on an X display. Each, except menus and tooltips, is kept in a
 * hidden window until the application says what it is for. So no window flashes up, and none takes the focus
 * from the application in which the user is typing. And a window manager that also draws the screen doesn't
 * see a window that becomes a view: it would go on drawing that separately.
 */
export class X11Frames {
  readonly #connection: X11Connection
  readonly #display: Omit<FrameDisplay, 'atoms'>
  readonly #pidOf: FindProcess
  /** The frame margins that new windows will probably get. */
  usualMargins = NO_MARGINS
  #isWatching = true
  #browserPid: number | undefined
  #browserClient: number | undefined
  readonly #waitingRoom: number
  readonly #hidden = new Set<number>()
  /** Callers that wait for the browser's next windows. The first entry is for its hidden first window. */
  #expected: Expectation[] = [{ name: '', take() {} }]
  /** Pop-ups of sites that have opened before a caller was waiting for them. */
  #unexpected: { name: string; window: number }[] = []

  private constructor(display: Omit<FrameDisplay, 'atoms'>, pidOf: FindProcess) {
    const { connection } = display
    this.#display = display
    this.#connection = connection
    this.#pidOf = pidOf
    const { client, root } = connection
    client.ChangeWindowAttributes(root, { eventMask: x11.eventMask.SubstructureNotify! })
    this.#waitingRoom = client.AllocID()
    client.CreateWindow(this.#waitingRoom, root, 0, 0, 1, 1, 0, 0, INPUT_OUTPUT, 0, {})
    connection.onEvent(event => {
      // Errors are ignored: a window of another program may already have closed.
      if (event.name === 'CreateNotify' && this.#isWatching) this.#inspect(event).catch(() => {})
      if (event.name === 'MapNotify') this.#claim(event.wid as number)
      if (event.name === 'DestroyNotify') this.#hidden.delete(event.wid as number)
    })
  }

  /** Connects to the X display. Must be called before the browser starts, so that no window is missed. */
  static async open(display: string, scale: number): Promise<X11Frames> {
    const connection = await X11Connection.open(display)
    const [shape, compositor, pidOf] = await Promise.all([
      connection.extension<ShapeExtension>('shape'),
      Compositor.follow(connection),
      openProcessFinder(connection),
    ])
    const frames = new X11Frames({ connection, shape, compositor, scale }, pidOf)
    // Don't wait for the frame margins: they are known long before the browser opens its first window.
    foreseeMargins(connection, scale).then(
      margins => {
        if (margins) frames.usualMargins = margins
      },
      () => {},
    )
    return frames
  }

  watch(browserPid: number | undefined): void {
    this.#browserPid = browserPid
  }

  /**
   * Called when the browser has exited. The X server gives the browser's client number to the next program,
   * whose windows must not be hidden.
   */
  stopWatching(): void {
    this.#isWatching = false
  }

  /**
   * Waits for the next window that the browser opens. Resolves to a function that turns it into a window of
   * the wanted kind. Windows of sites are recognised by a name, since a site can open pop-ups at any time.
   */
  async next(name = ''): Promise<FrameWindow> {
    const window = await new Promise<number>(take => {
      const early = this.#unexpected.find(other => other.name === name)
      this.#unexpected = this.#unexpected.filter(other => other !== early)
      if (early) take(early.window)
      else this.#expected.push({ name, take })
    })
    const atoms = await readAtoms(this.#connection)
    return kind => {
      this.#connection.client.ReparentWindow(window, this.#connection.root, 0, 0)
      return new FRAMES[kind](window, { ...this.#display, atoms })
    }
  }

  get isDisplayGone(): boolean {
    return !this.#connection.isOpen
  }

  close(): void {
    this.#connection.close()
  }

  async #inspect({ wid, overrideRedirect }: XEvent): Promise<void> {
    const window = wid as number
    // Leave the browser's menus and tooltips alone: they have no frame and must stay visible.
    if (overrideRedirect && this.#browserClient !== undefined) return
    const client = (window & ~this.#connection.display.resource_mask) >>> 0
    if (this.#browserClient === undefined) {
      if ((await this.#pidOf(window)) !== this.#browserPid) return
      this.#browserClient ??= client
    }
    if (client !== this.#browserClient || overrideRedirect) return
    this.#hidden.add(window)
    const { client: server } = this.#connection
    server.ChangeWindowAttributes(window, { eventMask: x11.eventMask.StructureNotify! })
    server.ReparentWindow(window, this.#waitingRoom, 0, 0)
    // On a busy computer the window manager may already have shown the window: take it back and hide it.
    const { mapState } = await this.#connection.ask<{ mapState: number }>(reply =>
      server.GetWindowAttributes(window, reply),
    )
    if (mapState !== UNMAPPED) this.#claim(window)
  }

  #claim(window: number): void {
    if (!this.#hidden.delete(window)) return
    // Hide the window, and make the window manager release it if it has taken the window over already.
    withdraw(this.#connection, window)
    // Set `overrideRedirect` only now that the window was shown: a window manager that is just being asked to
    // show it would ignore the request, and `MapNotify` would never come.
    this.#connection.client.ChangeWindowAttributes(window, { overrideRedirect: 1 })
    this.#handOver(window).catch(() => {})
  }

  async #handOver(window: number): Promise<void> {
    const [owner, classes] = await Promise.all([this.#read(window, TRANSIENT_FOR), this.#read(window, CLASS)])
    // Dialogs of the browser belong to a window. They stay hidden: the application shows its own instead.
    if (owner.length === 4 && owner.readUInt32LE() !== 0) return
    const [name = ''] = classes.toString().split('\0')
    const isOfSite = name.startsWith(SITE_WINDOW_NAME)
    const named = this.#expected.find(other => other.name === (isOfSite ? name : ''))
    // If the browser names its windows differently, give this one to the caller that has waited longest:
    // windows open in the order of the requests.
    const wanted = named ?? (isOfSite ? undefined : this.#expected[0])
    this.#expected = this.#expected.filter(other => other !== wanted)
    if (wanted) wanted.take(window)
    else if (isOfSite) this.#unexpected.push({ name, window })
  }

  async #read(window: number, property: number): Promise<Buffer> {
    const { data } = await this.#connection.ask<XProperty>(reply =>
      this.#connection.client.GetProperty(0, window, property, 0, 0, 64, reply),
    )
    return data
  }
}
