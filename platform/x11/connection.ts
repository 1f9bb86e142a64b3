/// <reference path="./x11.d.ts" />
import x11, { type Reply, type XClient, type XDisplay, type XEvent } from 'x11'

/**
 * A connection to the X server with promises for replies. The code of a process can share one, except for
 * parts that select different raw input events.
 */
export class X11Connection {
  readonly client: XClient
  readonly display: XDisplay
  /** Name of the display, such as ":0". */
  readonly name: string
  readonly root: number
  /** Resolves when the connection has ended, by `close` or because the X server has exited. */
  readonly closed: Promise<void>
  readonly #waiting = new Set<(reason: Error) => void>()
  #isOpen = true

  private constructor(display: XDisplay, name: string) {
    this.name = name
    this.client = display.client
    this.display = display
    this.root = display.screen[0]!.root
    this.client.setMaxListeners(0)
    // Copies the cache of atoms, which the package shares: each X server numbers its atoms differently.
    this.client.atoms = { ...this.client.atoms }
    this.closed = new Promise(resolve => {
      const lost = () => {
        this.#isOpen = false
        for (const reject of this.#waiting) reject(new Error('The connection to the display is gone'))
        this.#waiting.clear()
        resolve()
      }
      this.client.once('end', lost)
      // Ignores failed requests, which are normal for windows that have just closed. Only errors with a code
      // come from a broken socket.
      this.client.on('error', (error: NodeJS.ErrnoException) => error.code && lost())
    })
  }

  /** Connects to an X server by the name of its display. Rejects when there is no such display. */
  static open(display = process.env.DISPLAY): Promise<X11Connection> {
    if (!display) return Promise.reject(new Error('There is no display'))
    return new Promise((resolve, reject) => {
      const client = x11.createClient({ display, shm: false }, (error, opened) => {
        if (error) reject(error)
        else resolve(new X11Connection(opened, display))
      })
      client.once('error', reject)
    })
  }

  get isOpen(): boolean {
    return this.#isOpen
  }

  /**
   * Sends a request and resolves to its reply:
   * `await connection.ask(reply => connection.client.QueryPointer(connection.root, reply))`
   */
  ask<T>(send: (reply: Reply<T>) => void): Promise<T> {
    return new Promise((resolve, reject) => {
      if (!this.#isOpen) return reject(new Error('The connection to the display is gone'))
      this.#waiting.add(reject)
      send((error, value) => {
        this.#waiting.delete(reject)
        if (error) reject(error)
        else resolve(value)
        return true
      })
    })
  }

  atom(name: string): Promise<number> {
    return this.ask(reply => this.client.InternAtom(false, name, reply))
  }

  atomName(atom: number): Promise<string> {
    return this.ask(reply => this.client.GetAtomName(atom, reply))
  }

  /** Loads an extension of the X server, such as "randr". `T` describes the object that `x11` returns. */
  extension<T>(name: string): Promise<T> {
    return new Promise((resolve, reject) => {
      this.client.require(name, (error, extension) => (error ? reject(error) : resolve(extension as T)))
    })
  }

  onEvent(listener: (event: XEvent) => void): () => void {
    this.client.on('event', listener)
    return () => this.client.off('event', listener)
  }

  close(): void {
    if (this.#isOpen) this.client.terminate()
  }
}
