import type { Readable, Writable } from 'node:stream'
import type { ProtocolMapping } from 'devtools-protocol/types/protocol-mapping'
import type { Unsubscribe } from '../contract'
import { Listeners } from '../listeners'

type Commands = ProtocolMapping.Commands
type Events = ProtocolMapping.Events

interface Message {
  id?: number
  method?: string
  params?: unknown
  sessionId?: string
  result?: unknown
  error?: { message: string }
}

interface Waiting {
  method: string
  sessionId: string | undefined
  resolve: (result: unknown) => void
  reject: (error: Error) => void
}

/**
 * Talks to the browser over its DevTools pipe: JSON messages, each ended by a zero byte. Written by hand
 * because loading a whole client library takes longer at every start than opening the browser's first window.
 */
export class DevToolsConnection {
  /** The session with the browser itself, not with a page. */
  readonly browser: DevToolsSession
  readonly closed: Promise<void>
  readonly #input: Writable
  readonly #sessions = new Map<string, DevToolsSession>()
  readonly #waiting = new Map<number, Waiting>()
  #unread: Buffer[] = []
  #lastId = 0
  #isOpen = true

  constructor(input: Writable, output: Readable) {
    this.#input = input
    this.browser = new DevToolsSession(this, undefined)
    this.browser.on('Target.detachedFromTarget', gone => this.#forget(gone.sessionId))
    input.on('error', () => this.#end())
    output.on('data', chunk => this.#read(chunk))
    output.on('error', () => this.#end())
    this.closed = new Promise(resolve => output.on('close', () => resolve(this.#end())))
  }

  session(id: string): DevToolsSession {
    const known = this.#sessions.get(id)
    if (known) return known
    const session = new DevToolsSession(this, id)
    this.#sessions.set(id, session)
    // Forget the session of a frame when it has ended: the browser reports that to the session of the page.
    session.on('Target.detachedFromTarget', gone => this.#forget(gone.sessionId))
    return session
  }

  #forget(sessionId: string): void {
    const session = this.#sessions.get(sessionId)
    this.#sessions.delete(sessionId)
    this.#giveUp('the page is gone', waiting => waiting.sessionId === sessionId)
    session?.ended.emit()
  }

  send(method: string, params: unknown, sessionId: string | undefined, body?: Buffer[]): Promise<unknown> {
    if (!this.#isOpen) return Promise.reject(new Error(`${method}: the browser is gone`))
    const id = ++this.#lastId
    return new Promise((resolve, reject) => {
      this.#waiting.set(id, { method, sessionId, resolve, reject })
      const message = JSON.stringify({ id, method, sessionId, params })
      if (body) this.#writeWithBody(message, body)
      else this.#input.write(`${message}\0`)
    })
  }

  /** Sends the response to a page's request. `body` goes into the parameters at the message's end. */
  #writeWithBody(message: string, body: Buffer[]): void {
    this.#input.cork()
    this.#input.write(`${message.slice(0, -2)},"body":"`)
    for (const piece of body) this.#input.write(piece)
    this.#input.write('"}}\0')
    this.#input.uncork()
  }

  #end(): void {
    this.#isOpen = false
    this.#giveUp('the browser is gone', () => true)
  }

  /** Rejects calls that will never get an answer, because their page or the browser is gone. */
  #giveUp(reason: string, isLost: (waiting: Waiting) => boolean): void {
    for (const [id, waiting] of this.#waiting) {
      if (!isLost(waiting)) continue
      this.#waiting.delete(id)
      waiting.reject(new Error(`${waiting.method}: ${reason}`))
    }
  }

  #read(chunk: Buffer): void {
    let start = 0
    for (let end = chunk.indexOf(0); end >= 0; end = chunk.indexOf(0, start)) {
      this.#unread.push(chunk.subarray(start, end))
      const message = this.#unread.length === 1 ? this.#unread[0]! : Buffer.concat(this.#unread)
      this.#unread = []
      start = end + 1
      this.#receive(JSON.parse(message.toString()))
    }
    if (start < chunk.length) this.#unread.push(chunk.subarray(start))
  }

  #receive(message: Message): void {
    if (message.id === undefined) {
      const session = message.sessionId ? this.#sessions.get(message.sessionId) : this.browser
      session?.receive(message.method!, message.params)
      return
    }
    const waiting = this.#waiting.get(message.id)
    this.#waiting.delete(message.id)
    if (message.error) waiting?.reject(new Error(`${waiting.method}: ${message.error.message}`))
    else waiting?.resolve(message.result)
  }
}

export class DevToolsSession {
  readonly id: string | undefined
  /** Emitted when the page or frame at the other end of this session is gone. */
  readonly ended = new Listeners()
  readonly #connection: DevToolsConnection
  readonly #listeners = new Map<string, Set<(params: never) => void>>()

  constructor(connection: DevToolsConnection, id: string | undefined) {
    this.#connection = connection
    this.id = id
  }

  send<Method extends keyof Commands>(
    method: Method,
    ...[params]: Commands[Method]['paramsType']
  ): Promise<Commands[Method]['returnType']> {
    return this.#connection.send(method, params, this.id) as Promise<Commands[Method]['returnType']>
  }

  get browser(): DevToolsSession {
    return this.#connection.browser
  }

  /** Returns the session of a target to which this session has attached, such as a frame of its page. */
  child(id: string): DevToolsSession {
    return this.#connection.session(id)
  }

  /**
   * Sends a command without waiting for the answer. For commands that can only fail because the page or the
   * browser is gone.
   */
  post<Method extends keyof Commands>(method: Method, ...params: Commands[Method]['paramsType']): void {
    this.send(method, ...params).catch(() => {})
  }

  /**
   * Answers a request of a page. `body` is in base64, in pieces: joining a large one into a single string
   * would block the main thread.
   */
  fulfilRequest(params: Commands['Fetch.fulfillRequest']['paramsType'][0], body: Buffer[]): void {
    this.#connection.send('Fetch.fulfillRequest', params, this.id, body).catch(() => {})
  }

  on<Name extends keyof Events>(event: Name, listener: (params: Events[Name][0]) => void): Unsubscribe {
    const listeners = this.#listeners.get(event) ?? new Set()
    this.#listeners.set(event, listeners.add(listener))
    return () => listeners.delete(listener)
  }

  receive(event: string, params: unknown): void {
    for (const listener of this.#listeners.get(event) ?? []) {
      try {
        listener(params as never)
      } catch (error) {
        // Report the listener's error as an uncaught error: the next messages must still be read.
        queueMicrotask(() => {
          throw error
        })
      }
    }
  }
}
