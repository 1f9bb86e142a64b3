import { setTimeout as delay } from 'node:timers/promises'
import x11, { type XEvent, type XProperty } from 'x11'
import type { Selection } from '../../x11/clipboard'
import type { X11Connection } from '../../x11/connection'
import { HelperWindow } from '../../x11/helper-window'

/** Whoever is busy for longer has to do without. */
const PATIENCE_MS = 2000

const ANY_TYPE = 0
const MOST_PROTOCOLS = 64

/** Finds out what an application has noticed, and wakes it: each reads its events when it has time. */
export class Attention {
  readonly #connection: X11Connection
  readonly #window: number
  #protocols: Promise<number[]> | null = null
  #pings = 0

  constructor(connection: X11Connection, window: number) {
    this.#connection = connection
    this.#window = window
  }

  /** Settles when the application has dealt with all that its window was told before; false when it doesn't say so. */
  async caughtUp(): Promise<boolean> {
    const { client, root } = this.#connection
    const window = this.#window
    const protocols = await this.#connection.atom('WM_PROTOCOLS')
    const ping = await this.#connection.atom('_NET_WM_PING')
    this.#protocols ??= this.#readProtocols(protocols)
    if (!(await this.#protocols).includes(ping)) return false

    const { PropertyChange, StructureNotify, SubstructureNotify } = x11.eventMask as Record<string, number>
    const number = ++this.#pings
    const answered = this.#next(({ name, wid, data }) => {
      return name === 'ClientMessage' && wid === root && (data as number[])[1] === number
    })
    // Answers go to the root window, for window managers: it is listened to no longer than that.
    client.ChangeWindowAttributes(root, {
      eventMask: PropertyChange! | StructureNotify! | SubstructureNotify!,
    })
    client.SendClientMessage(window, window, protocols, 32, [ping, number, window], 0)
    const isAnswered = await answered
    client.ChangeWindowAttributes(root, { eventMask: PropertyChange! })
    return isAnswered
  }

  /** Settles when the program that had the selection knows that it has lost it: then it refuses to give it. */
  async knowsLoss(owner: number, selection: Selection): Promise<void> {
    const window = new HelperWindow(this.#connection)
    const refused = window.next(({ name }) => name === 'SelectionNotify', PATIENCE_MS)
    const lost = await this.#connection.atom(selection)
    this.#connection.client.SendEvent(owner, 0, 0, {
      name: 'SelectionRequest',
      seq: 0,
      time: 0,
      owner,
      requestor: window.id,
      selection: lost,
      target: await this.#connection.atom('TARGETS'),
      property: lost,
    })
    await refused
    window.close()
  }

  /** Some programs look for what has come only when something else comes. */
  async wake(window: number): Promise<void> {
    const nothing = await this.#connection.atom('_NUVRA_WAKE')
    this.#connection.client.SendClientMessage(window, window, nothing, 32, [], 0)
  }

  async #readProtocols(protocols: number): Promise<number[]> {
    const { data } = await this.#connection.ask<XProperty>(reply =>
      this.#connection.client.GetProperty(0, this.#window, protocols, ANY_TYPE, 0, MOST_PROTOCOLS, reply),
    )
    return Array.from({ length: data.length >> 2 }, (_, index) => data.readUInt32LE(index * 4))
  }

  /** False when it doesn't come in time. */
  async #next(matches: (event: XEvent) => boolean): Promise<boolean> {
    let stopListening = () => {}
    const matched = new Promise<true>(resolve => {
      stopListening = this.#connection.onEvent(event => matches(event) && resolve(true))
    })
    const patience = new AbortController()
    const hasCome = await Promise.race([matched, delay(PATIENCE_MS, false, { signal: patience.signal })])
    patience.abort()
    stopListening()
    return hasCome
  }
}
