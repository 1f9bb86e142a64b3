import { setTimeout as delay } from 'node:timers/promises'
import x11, { type XEvent, type XProperty } from 'x11'
import type { Selection } from '../../x11/clipboard'
import type { X11Connection } from '../../x11/connection'
import { HelperWindow } from '../../x11/helper-window'

/** An application that is busy for longer is no longer waited for. */
const PATIENCE_MS = 2000

const ANY_TYPE = 0
const MOST_PROTOCOLS = 64

/**
 * Tells when an application has processed its X11 events, and wakes it to do so. Each application reads its
 * events only when it has time.
 */
export class Attention {
  readonly #connection: X11Connection
  readonly #window: number
  #protocols: Promise<number[]> | null = null
  #pings = 0

  constructor(connection: X11Connection, window: number) {
    this.#connection = connection
    this.#window = window
  }

  /**
   * Resolves to true when the application has processed all earlier events of its window; to false when it
   * doesn't confirm that.
   */
  async caughtUp(): Promise<boolean> {
    const { client, root } = this.#connection
    const window = this.#window
    const protocols = await this.#connection.atom('WM_PROTOCOLS')
    const ping = await this.#connection.atom('_NET_WM_PING')
    // A window that has just closed has no protocols.
    this.#protocols ??= this.#readProtocols(protocols).catch(() => [])
    if (!(await this.#protocols).includes(ping)) return false

    const { PropertyChange, StructureNotify, SubstructureNotify } = x11.eventMask as Record<string, number>
    const number = ++this.#pings
    const answered = this.#next(({ name, wid, data }) => {
      return name === 'ClientMessage' && wid === root && (data as number[])[1] === number
    })
    // Receives the root window's events while it waits: applications send their answer to a ping there, where
    // window managers expect it.
    client.ChangeWindowAttributes(root, {
      eventMask: PropertyChange! | StructureNotify! | SubstructureNotify!,
    })
    client.SendClientMessage(window, window, protocols, 32, [ping, number, window], 0)
    const isAnswered = await answered
    client.ChangeWindowAttributes(root, { eventMask: PropertyChange! })
    return isAnswered
  }

  /**
   * Resolves when the program that had the selection knows that it has lost it. It is asked for the
   * selection, which it refuses once it knows.
   */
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

  /** Sends an event without meaning: some programs process earlier events only when another one arrives. */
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

  /** Waits for an event that `matches` accepts; false when none comes in time. */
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
