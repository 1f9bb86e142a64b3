import x11, { type XEvent, type XProperty } from 'x11'
import type { X11Connection } from './connection'

const PROTOCOL_VERSION = 5
const OLDEST_VERSION = 3

/** A window that doesn't answer a drag within this time has hung. */
const ANSWER_PATIENCE_MS = 1500
/**
 * A window that refuses a drop is asked again for this time. Many refuse until they have examined the
 * content, and some report that they accept it only when asked again.
 */
const REFUSAL_RETRY_MS = 200
const ASK_AGAIN_MS = 20
/** Time limit for an application to take dropped content: fetching and rendering it can take a while. */
const FETCH_PATIENCE_MS = 10_000

const ATOM = 4
const ANY_TYPE = 0
const TYPES_IN_MESSAGE = 3

const MESSAGES = ['Enter', 'Position', 'Status', 'Leave', 'Drop', 'Finished'] as const
type Message = (typeof MESSAGES)[number]

export interface ScreenPoint {
  x: number
  y: number
}

/** A window that supports drops. */
export interface DropWindow {
  id: number
  /** The window that gets the messages about drags: this one or its proxy. */
  address: number
  version: number
}

/**
 * Reads how a window supports drops; `null` when it doesn't, or only by an outdated version of the protocol.
 */
export async function readDropWindow(connection: X11Connection, id: number): Promise<DropWindow | null> {
  const read = async (window: number, name: string) => {
    const property = await connection.atom(name)
    const { data } = await connection.ask<XProperty>(reply =>
      connection.client.GetProperty(0, window, property, ANY_TYPE, 0, 1, reply),
    )
    return data.length >= 4 ? data.readUInt32LE(0) : 0
  }
  const proxy = await read(id, 'XdndProxy')
  // Ignores a proxy that an exited program has left behind: one in use names itself as its proxy.
  const isAlive = proxy !== 0 && (await read(proxy, 'XdndProxy').catch(() => 0)) === proxy
  const address = isAlive ? proxy : id
  const version = await read(address, 'XdndAware')
  return version >= OLDEST_VERSION ? { id, address, version: Math.min(version, PROTOCOL_VERSION) } : null
}

/** Exchanges messages with the window above which the user is dragging content. */
export class DropTarget {
  readonly #connection: X11Connection
  readonly #source: number
  readonly #window: DropWindow
  readonly #messages: Record<Message, number>
  readonly #copy: number
  readonly #stopListening: () => void
  #isAwaited = false
  #nextPlace: (() => void) | null = null
  #accepts = false
  #isTaken: boolean | null = null
  #isGone = false
  #onNews = () => {}

  private constructor(
    connection: X11Connection,
    source: number,
    window: DropWindow,
    messages: Record<Message, number>,
    copy: number,
  ) {
    this.#connection = connection
    this.#source = source
    this.#window = window
    this.#messages = messages
    this.#copy = copy
    this.#stopListening = connection.onEvent(event => this.#receive(event))
    connection.client.ChangeWindowAttributes(window.id, { eventMask: x11.eventMask.StructureNotify! })
    void connection.closed.then(() => this.#lose())
  }

  /** `source` is the window that offers the dragged content, and `formats` lists the formats on offer. */
  static async enter(
    connection: X11Connection,
    source: number,
    window: DropWindow,
    formats: Iterable<string>,
  ): Promise<DropTarget> {
    const atoms = await Promise.all(MESSAGES.map(name => connection.atom(`Xdnd${name}`)))
    const messages = Object.fromEntries(MESSAGES.map((name, index) => [name, atoms[index]!]))
    const copy = await connection.atom('XdndActionCopy')
    const types = await Promise.all(Array.from(formats, format => connection.atom(format)))
    const list = await connection.atom('XdndTypeList')
    connection.client.ChangeProperty(0, source, list, ATOM, 32, types)
    const target = new DropTarget(connection, source, window, messages as Record<Message, number>, copy)
    const hasMore = Number(types.length > TYPES_IN_MESSAGE)
    target.#send('Enter', [(window.version << 24) | hasMore, ...types.slice(0, TYPES_IN_MESSAGE)])
    return target
  }

  get id(): number {
    return this.#window.id
  }

  /**
   * Tells the window where the pointer is. Until the window has answered, only the newest position is kept
   * and sent afterwards.
   */
  move({ x, y }: ScreenPoint, time: number): void {
    const send = () => {
      this.#isAwaited = true
      this.#send('Position', [0, (x << 16) | y, time, this.#copy])
    }
    if (this.#isAwaited) this.#nextPlace = send
    else send()
  }

  async accepts(place: ScreenPoint, time: number): Promise<boolean> {
    const deadline = performance.now() + REFUSAL_RETRY_MS
    do {
      this.move(place, time)
      if (!(await this.#waitFor(() => !this.#isAwaited, ANSWER_PATIENCE_MS))) return false
      if (await this.#waitFor(() => this.#accepts, ASK_AGAIN_MS)) return true
    } while (performance.now() < deadline)
    return false
  }

  /**
   * Drops the content. Resolves to whether the application has taken it. Some applications report a failure
   * or nothing although they have: so it also counts when they have fetched the content (`isFetched`).
   */
  async drop(time: number, isFetched: () => boolean): Promise<boolean> {
    this.#send('Drop', [0, time])
    await this.#waitFor(() => this.#isTaken !== null, FETCH_PATIENCE_MS)
    this.#stopListening()
    return !this.#isGone && (this.#isTaken === true || isFetched())
  }

  leave(): void {
    this.#send('Leave', [])
    this.#stopListening()
  }

  #send(message: Message, data: number[]): void {
    if (!this.#connection.isOpen) return
    const { id, address } = this.#window
    const values = [this.#source, ...data, 0, 0, 0, 0].slice(0, 5).map(value => value >>> 0)
    this.#connection.client.SendClientMessage(address, id, this.#messages[message], 32, values, 0)
  }

  #receive({ name, wid, message_type: message, data }: XEvent): void {
    if (name === 'DestroyNotify' && wid === this.#window.id) this.#lose()
    if (name !== 'ClientMessage' || wid !== this.#source) return
    const [sender, flags = 0] = data as number[]
    if (sender !== this.#window.id) return
    if (message === this.#messages.Status) this.#hearStatus((flags & 1) === 1)
    // Before version 5 of the protocol, `Finished` can't report a failure: it always counts as a success.
    if (message === this.#messages.Finished) this.#isTaken = this.#window.version < 5 || (flags & 1) === 1
    this.#onNews()
  }

  #hearStatus(accepts: boolean): void {
    this.#accepts = accepts
    this.#isAwaited = false
    const next = this.#nextPlace
    this.#nextPlace = null
    next?.()
  }

  #lose(): void {
    this.#isGone = true
    this.#onNews()
  }

  /** Resolves to whether the condition is met within `patience` ms; to false also when the window closes. */
  #waitFor(condition: () => boolean, patience: number): Promise<boolean> {
    return new Promise(resolve => {
      const finish = () => {
        clearTimeout(timer)
        this.#onNews = () => {}
        resolve(!this.#isGone && condition())
      }
      const timer = setTimeout(finish, patience)
      this.#onNews = () => {
        if (this.#isGone || condition()) finish()
      }
      this.#onNews()
    })
  }
}
