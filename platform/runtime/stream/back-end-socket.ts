import type { IncomingMessage } from 'node:http'
import type { connect, Socket } from 'node:net'
import WebSocket from 'ws'
import { z } from 'zod'
import { connectToSameUser } from '../../loopback/connect'
import { closeCode } from '../../speech/protocol'
import type { StreamEnd } from './speech-pipe'

const CONNECT_MS = 10_000
const CLOSE_ABNORMAL = 1006

export interface SocketListener<Frame> {
  opened?(): void
  frame(frame: Frame): void
  /** Called once when the connection has ended or failed, unless `close` was called before. */
  ended(end: StreamEnd, httpStatus: number | null): void
}

/** A WebSocket to the back end that carries JSON frames and sound. */
export class BackEndSocket<Frame> {
  #connectedAt: number | null = null
  readonly #socket: WebSocket
  readonly #listener: SocketListener<Frame>
  readonly #unsent: (string | Uint8Array)[] = []
  #loss: NodeJS.Timeout | undefined
  #over = false

  constructor(url: string, sessionToken: string, listener: SocketListener<Frame>) {
    this.#listener = listener
    this.#socket = new WebSocket(url, {
      headers: { Authorization: `Bearer ${sessionToken}` },
      handshakeTimeout: CONNECT_MS,
      perMessageDeflate: false,
      ...(isOnThisComputer(url) && { createConnection: connectOnThisComputer }),
    })
    this.#socket.on('open', () => {
      this.#connectedAt = Date.now()
      for (const message of this.#unsent.splice(0)) this.#socket.send(message)
      this.#listener.opened?.()
    })
    this.#socket.on('message', (data, isBinary) => {
      if (!this.#over && !isBinary) this.#receive(String(data))
    })
    this.#socket.on('unexpected-response', (_request, response) => void this.#refused(response))
    this.#socket.on('pong', () => clearTimeout(this.#loss))
    // Errors are ignored, because the `close` event that follows reports the end of the connection.
    this.#socket.on('error', () => {})
    this.#socket.on('close', (code, reason) =>
      this.#end(closeOfSocket(this.#connectedAt, code, String(reason))),
    )
  }

  get connectedAt(): number | null {
    return this.#connectedAt
  }

  send(frame: object): void {
    this.sendBytes(JSON.stringify(frame))
  }

  sendBytes(message: string | Uint8Array): void {
    if (this.#connectedAt === null) this.#unsent.push(message)
    else if (this.#socket.readyState === WebSocket.OPEN) this.#socket.send(message)
  }

  /**
   * Sends a ping. Without an answer in time, it closes the socket: a lost network isn't noticed otherwise.
   */
  checkAlive(patienceMs: number): void {
    clearTimeout(this.#loss)
    this.#loss = setTimeout(() => this.#socket.terminate(), patienceMs)
    this.#socket.ping()
  }

  close(): void {
    this.#over = true
    if (this.#connectedAt === null) this.#socket.terminate()
    else this.#socket.close(closeCode.normal)
  }

  #receive(text: string): void {
    let frame: Frame
    try {
      frame = frameSchema.parse(JSON.parse(text)) as Frame
    } catch {
      this.#end({ code: closeCode.protocolError, reason: 'protocol_error' })
      this.close()
      return
    }
    this.#listener.frame(frame)
  }

  async #refused(response: IncomingMessage): Promise<void> {
    const status = response.statusCode ?? null
    const error = await readRefusal(response)
    this.#end({ ...NEVER_CONNECTED, ...error }, status)
    this.#socket.terminate()
  }

  #end(end: StreamEnd, httpStatus: number | null = null): void {
    if (this.#over) return
    this.#over = true
    this.#listener.ended(end, httpStatus)
  }
}

const isOnThisComputer = (url: string) => url.startsWith('ws://127.0.0.1')

/**
 * Connects to the local back end only if it belongs to the same user: nobody else may get the token and the
 * user's voice. This check takes time, so Node gets the socket by the callback, not as the result.
 */
const connectOnThisComputer = ((
  { port }: { port: number },
  connected: (error: Error | null, socket?: Socket) => void,
) => {
  connectToSameUser(port).then(socket => connected(null, socket), connected)
}) as unknown as typeof connect

const frameSchema = z.looseObject({ type: z.string() })

const refusalSchema = z.object({
  error: z.object({
    code: z.string(),
    category: z.string().optional(),
    details: z.record(z.string(), z.unknown()).optional(),
  }),
})

const NEVER_CONNECTED = { code: 0, reason: 'connection_error' }

function closeOfSocket(connectedAt: number | null, code: number, reason: string): StreamEnd {
  if (connectedAt === null) return NEVER_CONNECTED
  return code === CLOSE_ABNORMAL ? { code, reason: 'connection_lost' } : { code, reason }
}

/** Reads from the back end's response why it has refused the connection; empty when it doesn't say why. */
async function readRefusal(response: IncomingMessage): Promise<Partial<StreamEnd>> {
  try {
    let body = ''
    for await (const chunk of response) body += chunk
    const { code, ...more } = refusalSchema.parse(JSON.parse(body)).error
    return { error_code: code, ...more }
  } catch {
    return {}
  }
}
