import { setTimeout as delay } from 'node:timers/promises'
import type { X11Connection } from '../../x11/connection'

export interface DisplayPoint {
  x: number
  y: number
}

/** Directions of a drag. 0 to 7 are the corners and sides of the window, clockwise from the top left. */
export const MOVE = 8
const CANCEL = 11

const LEFT_BUTTON = 1
const LEFT_BUTTON_DOWN = 0x100
const FROM_APPLICATION = 1

const GRABBED = 0
const ASYNCHRONOUS = 1
const NOW = 0

/** Longest wait for a program that has grabbed the pointer: it releases it at once, or not at all. */
const PATIENCE_MS = 1000
const PAUSE_MS = 5
const TAKEOVER_MS = 100

/**
 * Hands a drag by the user over to the window manager, which moves or resizes the window: it knows screen
 * edges and other windows.
 */
export class ManagerDrag {
  readonly #connection: X11Connection
  readonly #window: number
  readonly #message: number

  /** `message` is the atom of `_NET_WM_MOVERESIZE`, which asks the window manager for a drag. */
  constructor(connection: X11Connection, window: number, message: number) {
    this.#connection = connection
    this.#window = window
    this.#message = message
  }

  /** Starts the drag at `start`, where the mouse button was pressed, unless the button is already up. */
  async begin(direction: number, start: DisplayPoint): Promise<void> {
    if (!(await this.#isPointerFree(PATIENCE_MS)) || !(await this.#isButtonDown())) return
    this.#tell(direction, start)
    // If the user has released the button in the meantime, the window would follow the pointer until the next
    // click: cancel the drag.
    await delay(TAKEOVER_MS)
    if ((await this.#isButtonDown()) || (await this.#isPointerFree(0))) return
    this.#tell(CANCEL, start)
    await this.#repeatRelease()
  }

  /**
   * Reports the release of the mouse button to the window manager: some listen only to the mouse while they
   * move a window.
   */
  async #repeatRelease(): Promise<void> {
    const { client } = this.#connection
    const { parent } = await this.#connection.ask<{ parent: number }>(reply =>
      client.QueryTree(this.#window, reply),
    )
    sendRelease(this.#connection, parent)
  }

  #tell(direction: number, { x, y }: DisplayPoint): void {
    const data = [x, y, direction, LEFT_BUTTON, FROM_APPLICATION]
    this.#connection.client.SendClientMessage(this.#connection.root, this.#window, this.#message, 32, data)
  }

  async #isButtonDown(): Promise<boolean> {
    const { client, root } = this.#connection
    const { keyMask } = await this.#connection.ask<{ keyMask: number }>(reply =>
      client.QueryPointer(root, reply),
    )
    return (keyMask & LEFT_BUTTON_DOWN) !== 0
  }

  /** Resolves to true once no program has grabbed the pointer: only then can the window manager grab it. */
  async #isPointerFree(patience: number): Promise<boolean> {
    const { client, root } = this.#connection
    const deadline = Date.now() + patience
    while (true) {
      const grabbed = this.#connection.ask<number>(reply =>
        client.GrabPointer(root, 0, 0, ASYNCHRONOUS, ASYNCHRONOUS, 0, 0, NOW, reply),
      )
      // Release the pointer without waiting for the answer: otherwise a click in between would be lost.
      client.UngrabPointer(NOW)
      if ((await grabbed) === GRABBED) return true
      if (Date.now() >= deadline) return false
      await delay(PAUSE_MS)
    }
  }
}

/** Tells the program that owns a window that the left mouse button was released. */
export function sendRelease({ client, root }: X11Connection, window: number): void {
  const released = { name: 'ButtonRelease', keycode: LEFT_BUTTON, root, wid: window }
  client.SendEvent(window, 0, 0, { ...released, buttons: LEFT_BUTTON_DOWN, sameScreen: 1 })
}
