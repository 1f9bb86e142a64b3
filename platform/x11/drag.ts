// Drag-and-drop on X11, from the source's side: content of Nuvra is dragged into another application.
import { setTimeout as delay } from 'node:timers/promises'
import type { ClipboardContents } from './clipboard'
import { X11Connection } from './connection'
import { type Box, DragImage } from './drag-image'
import { DropTarget, type DropWindow, readDropWindow, type ScreenPoint } from './drop-target'
import { HelperWindow } from './helper-window'
import { KeyGrabs } from './key-grabs'
import { SelectionOwner } from './selection-owner'

interface InputExtension {
  AllMasterDevices: number
  XISelectEvents(window: number, selection: { deviceId: number; mask: string[] }): void
}

interface Pointer {
  rootX: number
  rootY: number
  keyMask: number
}

const LEFT_BUTTON = 1
const LEFT_BUTTON_DOWN = 0x100

/** Pause between two updates of a drag, because mice report up to a thousand movements a second. */
const PAUSE_MS = 10
/** The mouse button is checked at least this often: its release can go unreported, as on a locked screen. */
const LOOK_AGAIN_MS = 1000

/**
 * One drag, from the press of the mouse button on. It only watches the mouse, because the window in which the
 * drag starts has grabbed the pointer while the button is down.
 */
export class Drag {
  readonly #connection: X11Connection
  readonly #keys: KeyGrabs
  readonly #source: HelperWindow
  readonly #owner: SelectionOwner
  readonly #window: number
  readonly #dropWindows = new Map<number, Promise<DropWindow | null>>()
  #contents: ClipboardContents = new Map()
  #target: DropTarget | null = null
  #time = 0
  #fetches = 0
  #release: Promise<Pointer> | null = null
  #isGivenUp = false
  #hasNews = true
  #wake = () => {}

  private constructor(connection: X11Connection, keys: KeyGrabs, window: number) {
    this.#connection = connection
    this.#keys = keys
    this.#window = window
    this.#source = new HelperWindow(connection)
    this.#owner = new SelectionOwner(connection, 'XdndSelection')
    connection.onEvent(({ name, detail, time }) => {
      if (name !== 'XIRawMotion' && name !== 'XIRawButtonRelease') return
      if (name === 'XIRawButtonRelease' && detail === LEFT_BUTTON) this.#letGo()
      this.#time = time as number
      this.#tell()
    })
    void connection.closed.then(() => this.#tell())
  }

  /** Starts to follow a drag from `window`. Resolves to `null` when the mouse button is already up. */
  static async begin(display: string, window: number): Promise<Drag | null> {
    const connection = await X11Connection.open(display)
    const input = await connection.extension<InputExtension>('xinput')
    const drag = new Drag(connection, await KeyGrabs.open(connection), window)
    const mask = ['RawMotion', 'RawButtonRelease']
    input.XISelectEvents(connection.root, { deviceId: input.AllMasterDevices, mask })
    if (isDown(await drag.#pointer())) return drag
    drag.end()
    return null
  }

  /**
   * Offers the contents to each window under the pointer until the user releases the mouse button, and
   * resolves to the position of the pointer then. `null` when the user has pressed Escape, or is back above
   * the window in which the drag started. The parts of that window in `boxes` follow the pointer as a
   * picture.
   */
  async released(contents: ClipboardContents, boxes: Box[]): Promise<ScreenPoint | null> {
    const image = await DragImage.take(this.#connection, this.#window, boxes)
    try {
      return await this.#follow(contents, image)
    } finally {
      if (this.#connection.isOpen) image?.remove()
    }
  }

  async #follow(contents: ClipboardContents, image: DragImage | null): Promise<ScreenPoint | null> {
    await this.#offer(contents)
    this.#time = await this.#source.serverTime()
    const giveUp = () => {
      this.#isGivenUp = true
      this.#tell()
    }
    // With a grab, Escape only cancels the drag and doesn't reach the window in which it started.
    await this.#keys.grab({ kind: 'combo', modifiers: [], key: 'Escape' }, giveUp)
    while (true) {
      await this.#news()
      if (this.#isGivenUp) return null
      const pointer = await (this.#release ?? this.#pointer())
      const place = { x: pointer.rootX, y: pointer.rootY }
      image?.moveTo(place)
      const isOutside = await this.#hover(place)
      if (this.#release || !isDown(pointer)) {
        this.#keys.releaseAll()
        return isOutside ? place : null
      }
      await delay(PAUSE_MS)
    }
  }

  /** Whether the window at this position accepts the content; `null` when it doesn't support drops. */
  async isAccepted(place: ScreenPoint): Promise<boolean | null> {
    return this.#target ? this.#target.accepts(place, this.#time) : null
  }

  /**
   * Drops the contents. Resolves to whether the application at this position has taken them; `null` when it
   * doesn't support drops.
   */
  async drop(place: ScreenPoint, contents: ClipboardContents): Promise<boolean | null> {
    if (contents !== this.#contents) {
      this.#leave()
      await this.#offer(contents)
      await this.#hover(place)
    }
    const isAccepted = await this.isAccepted(place)
    const target = this.#target
    if (!isAccepted || !target) return isAccepted
    this.#target = null
    const before = this.#fetches
    return target.drop(this.#time, () => this.#fetches > before)
  }

  end(): void {
    this.#leave()
    this.#connection.close()
  }

  async #offer(contents: ClipboardContents): Promise<void> {
    this.#contents = contents
    const onTaken = (format: string) => {
      if (format !== 'TARGETS') this.#fetches += 1
    }
    await this.#owner.offer(contents, { onTaken })
  }

  /**
   * Tells the window at this position that content is dragged above it. Resolves to false above the window in
   * which the drag started.
   */
  async #hover(place: ScreenPoint): Promise<boolean> {
    const window = await this.#windowAt(place)
    const found = window === 'own' ? null : window
    if (found?.id !== this.#target?.id) {
      this.#leave()
      if (found) {
        const formats = this.#contents.keys()
        this.#target = await DropTarget.enter(this.#connection, this.#source.id, found, formats)
      }
    }
    this.#target?.move(place, this.#time)
    return window !== 'own'
  }

  /** Finds the outermost window at this position that supports drops; 'own' is where the drag started. */
  async #windowAt({ x, y }: ScreenPoint): Promise<DropWindow | 'own' | null> {
    const { client, root } = this.#connection
    for (let window = root; ; ) {
      const { child } = await this.#connection.ask<{ child: number }>(reply =>
        client.TranslateCoordinates(root, window, x, y, reply),
      )
      if (!child) return null
      if (child === this.#window) return 'own'
      const found = await this.#dropWindow(child)
      if (found) return found
      window = child
    }
  }

  #dropWindow(window: number): Promise<DropWindow | null> {
    let known = this.#dropWindows.get(window)
    if (!known) {
      // Ignores errors: the window under the pointer may have closed meanwhile.
      known = readDropWindow(this.#connection, window).catch(() => null)
      this.#dropWindows.set(window, known)
    }
    return known
  }

  #leave(): void {
    this.#target?.leave()
    this.#target = null
  }

  #pointer(): Promise<Pointer> {
    const { client, root } = this.#connection
    return this.#connection.ask<Pointer>(reply => client.QueryPointer(root, reply))
  }

  #letGo(): void {
    this.#release ??= this.#pointer()
    // Prevents an unhandled rejection: `#follow` awaits the same promise, and reports a lost connection.
    this.#release.catch(() => {})
  }

  #tell(): void {
    this.#hasNews = true
    this.#wake()
  }

  async #news(): Promise<void> {
    if (!this.#hasNews) {
      await new Promise<void>(resolve => {
        const timer = setTimeout(resolve, LOOK_AGAIN_MS)
        this.#wake = () => {
          clearTimeout(timer)
          resolve()
        }
      })
    }
    this.#hasNews = false
  }
}

const isDown = ({ keyMask }: Pointer) => (keyMask & LEFT_BUTTON_DOWN) !== 0
