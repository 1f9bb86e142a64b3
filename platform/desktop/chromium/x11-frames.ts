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
/** By numbers that every X server knows. */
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
 * Finds the windows that the browser opens on an X display. Each waits in a window that is never shown until the
 * application says what to do with it. So nothing flashes up, and nothing takes the focus from the application in which the
 * user is typing. A window manager that draws the screen itself would go on to draw apart what it has once seen, also when
 * that has become a part of another window.
 */
export class X11Frames {
  readonly #connection: X11Connection
  readonly #display: Omit<FrameDisplay, 'atoms'>
  readonly #pidOf: FindProcess
  /** Of windows that the application opens next. */
  usualMargins = NO_MARGINS
  #isWatching = true
  #browserPid: number | undefined
  #browserClient: number | undefined
  readonly #waitingRoom: number
  readonly #hidden = new Set<number>()
  /** Who waits for the browser's next windows. The first is the one that nobody ever sees. */
  #expected: Expectation[] = [{ name: '', take() {} }]
  /** The pop-ups of sites: the browser opens them before anybody can expect them. */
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
      // Windows of other programs may be gone before they are looked at.
      if (event.name === 'CreateNotify' && this.#isWatching) this.#inspect(event).catch(() => {})
      if (event.name === 'MapNotify') this.#claim(event.wid as number)
      if (event.name === 'DestroyNotify') this.#hidden.delete(event.wid as number)
    })
  }

  /** To be opened before the browser starts. */
  static async open(display: string, scale: number): Promise<X11Frames> {
    const connection = await X11Connection.open(display)
    const [shape, compositor, pidOf] = await Promise.all([
      connection.extension<ShapeExtension>('shape'),
      Compositor.follow(connection),
      openProcessFinder(connection),
    ])
    const frames = new X11Frames({ connection, shape, compositor, scale }, pidOf)
    // Known long before the browser is there to open a window.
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

  /** The display gives the place of a browser that has ended to the next program, whose windows are to be seen. */
  stopWatching(): void {
    this.#isWatching = false
  }

  /**
   * Frames the window that the browser opens next, once it is known what it is for. Those of sites have a name, since a site
   * opens some by itself, at any time.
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
    // Menus and tooltips come without a frame and are meant to be seen.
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
    // On a busy machine we may come too late: then the window manager has put it on the screen already.
    const { mapState } = await this.#connection.ask<{ mapState: number }>(reply =>
      server.GetWindowAttributes(window, reply),
    )
    if (mapState !== UNMAPPED) this.#claim(window)
  }

  #claim(window: number): void {
    if (!this.#hidden.delete(window)) return
    // Where the window manager was quicker, it would go on listing the window.
    withdraw(this.#connection, window)
    // Not before: a window manager that is just being asked to show the window would leave it unseen, and us waiting.
    this.#connection.client.ChangeWindowAttributes(window, { overrideRedirect: 1 })
    this.#handOver(window).catch(() => {})
  }

  async #handOver(window: number): Promise<void> {
    const [owner, classes] = await Promise.all([this.#read(window, TRANSIENT_FOR), this.#read(window, CLASS)])
    // The browser's own questions belong to a window. The application answers them, so they stay unseen.
    if (owner.length === 4 && owner.readUInt32LE() !== 0) return
    const [name = ''] = classes.toString().split('\0')
    const isOfSite = name.startsWith(SITE_WINDOW_NAME)
    const named = this.#expected.find(other => other.name === (isOfSite ? name : ''))
    // A browser that gives other names opens windows in the same order.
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
