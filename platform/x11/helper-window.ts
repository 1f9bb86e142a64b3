import x11, { type XEvent } from 'x11'
import type { X11Connection } from './connection'

const INPUT_ONLY = 2

/** Predefined atoms: their numbers are the same on every X server. */
const STRING = 31
const WM_NAME = 39

const APPEND = 2
const PATIENCE = 5000

/** A window that is never shown. Other programs send their answers to it. */
export class HelperWindow {
  readonly id: number
  readonly #connection: X11Connection
  readonly #listeners = new Set<() => void>()

  constructor(connection: X11Connection) {
    this.#connection = connection
    this.id = connection.client.AllocID()
    connection.client.CreateWindow(this.id, connection.root, 0, 0, 1, 1, 0, 0, INPUT_ONLY, 0, {
      eventMask: x11.eventMask.PropertyChange!,
    })
  }

  /** The next event of this window that `matches` accepts; `null` when none comes in time. */
  next(matches: (event: XEvent) => boolean, patience: number): Promise<XEvent | null> {
    return new Promise(resolve => {
      const finish = (event: XEvent | null) => {
        stopListening()
        clearTimeout(timer)
        this.#listeners.delete(giveUp)
        resolve(event)
      }
      const giveUp = () => finish(null)
      const timer = setTimeout(giveUp, patience)
      const stopListening = this.#connection.onEvent(event => {
        if ((event.wid === this.id || event.requestor === this.id) && matches(event)) finish(event)
      })
      this.#listeners.add(giveUp)
    })
  }

  /**
   * The current time of the X server. The server only reports it in events, so this appends nothing to a
   * property, which triggers one.
   */
  async serverTime(): Promise<number> {
    const changed = this.next(({ name, atom }) => name === 'PropertyNotify' && atom === WM_NAME, PATIENCE)
    this.#connection.client.ChangeProperty(APPEND, this.id, WM_NAME, STRING, 8, '')
    const event = await changed
    if (!event) throw new Error('The display does not answer')
    return event.time as number
  }

  close(): void {
    for (const giveUp of this.#listeners) giveUp()
    if (this.#connection.isOpen) this.#connection.client.DestroyWindow(this.id)
  }
}
