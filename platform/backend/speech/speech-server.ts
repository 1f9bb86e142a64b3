import { randomUUID } from 'node:crypto'
import { once } from 'node:events'
import type { IncomingMessage, Server } from 'node:http'
import { type RawData, type WebSocket, WebSocketServer } from 'ws'
import { type ClosedFrame, closeCode, unpackChannelAudio } from '../../speech/protocol'
import { type Accounts, type Caller, requireVerified } from '../accounts/accounts'
import type { Tokens } from '../accounts/tokens'
import { isFromOutsidePage } from '../http/access'
import { BACKEND_HEADER } from '../http/http-server'
import { Refusal } from '../http/refusal'
import { Dictation, type SpeechServices } from './dictation'
import { channelFrameSchema, upFrameSchema } from './frames'

export const STREAM_PATH = '/v1/asr/stream'
export const CHANNEL_PATH = '/v1/asr/channel'

const LONGEST_MESSAGE = 1_000_000

type Credential = { caller: Caller; session: string }
type Connection = { signIn: string; signedOut(): void }

/** Accepts the WebSocket connections for speech on an HTTP server. */
export class SpeechServer {
  private readonly sockets = new WebSocketServer({ noServer: true, maxPayload: LONGEST_MESSAGE })
  private readonly connections = new Set<Connection>()
  private readonly leaving = new Set<Promise<void>>()

  constructor(
    server: Server,
    private readonly accounts: Accounts,
    private readonly tokens: Tokens,
    private readonly services: SpeechServices,
  ) {
    this.sockets.on('headers', headers => headers.push(`${BACKEND_HEADER}: local`))
    server.on('upgrade', (request, socket, head) => {
      const path = request.url?.split('?')[0]
      const isOffered = path === STREAM_PATH || (path === CHANNEL_PATH && services.settings.offersChannel)
      if (!isOffered || isFromOutsidePage(request)) {
        // Ignore errors while refusing the connection: the client may have disconnected already.
        socket.on('error', () => {})
        socket.end('HTTP/1.1 404 Not Found\r\nconnection: close\r\n\r\n')
        return
      }
      this.sockets.handleUpgrade(request, socket, head, connection =>
        this.accept(connection, request, path === CHANNEL_PATH),
      )
    })
    accounts.onSignedOut(signIn => {
      for (const connection of this.connections) if (connection.signIn === signIn) connection.signedOut()
    })
  }

  /** Breaks all speech connections without a closing message. */
  cut(): void {
    for (const socket of this.sockets.clients) socket.terminate()
  }

  /** Breaks all connections. Resolves when the speech of users who were still speaking is recognised. */
  async close(): Promise<void> {
    const closed = [...this.sockets.clients].map(socket => once(socket, 'close'))
    this.cut()
    await Promise.all(closed)
    await Promise.all(this.leaving)
  }

  private accept(socket: WebSocket, request: IncomingMessage, isChannel: boolean): void {
    socket.on('error', () => {})
    const token = request.headers.authorization?.replace(/^Bearer /, '') ?? ''
    try {
      const credential = this.readCredential(token)
      const signedOut = isChannel ? this.openChannel(socket, token) : this.openStream(socket, credential)
      const connection = { signIn: credential.caller.signIn.id, signedOut }
      this.connections.add(connection)
      socket.on('close', () => this.connections.delete(connection))
    } catch (error) {
      refuseConnection(socket, error)
    }
  }

  private leave(dictation: Dictation): void {
    const left = dictation.leave().finally(() => this.leaving.delete(left))
    this.leaving.add(left)
  }

  private readCredential(token: string): Credential {
    const reading = this.tokens.read('speech', token)
    if (!reading || reading.expired) {
      throw new Refusal(401, 'session_token_expired', 'The speech session has expired.')
    }
    const caller = this.accounts.callerOf(reading.claims)
    requireVerified(caller.account)
    return { caller, session: reading.claims.session_id }
  }

  private openStream(socket: WebSocket, { caller, session }: Credential): () => void {
    const dictation = new Dictation(session, caller, this.services, {
      send: frame => sendJson(socket, frame),
      close: frame => closeSocket(socket, frame),
      tear: () => socket.terminate(),
    })
    socket.on('message', (data, isBinary) => {
      if (isBinary) return dictation.hear(bytesOf(data))
      const frame = upFrameSchema.safeParse(readJson(data))
      if (frame.success) dictation.receive(frame.data)
      else dictation.refuse()
    })
    socket.on('close', () => this.leave(dictation))
    return () => dictation.signedOut()
  }

  private openChannel(socket: WebSocket, firstToken: string): () => void {
    const dictations = new Map<number, Dictation>()
    let token = firstToken

    const open = (stream: number) => {
      const { caller } = this.readCredential(token)
      const dictation = new Dictation(randomUUID(), caller, this.services, {
        send: frame => sendJson(socket, { ...frame, stream }),
        close: frame => {
          dictations.delete(stream)
          sendJson(socket, { ...frame, stream })
        },
        tear: () => socket.terminate(),
      })
      dictations.set(stream, dictation)
      return dictation
    }

    socket.on('message', (data, isBinary) => {
      if (isBinary) {
        const audio = unpackChannelAudio(bytesOf(data))
        // Sound may still arrive for a dictation that has just ended: ignore it.
        if (audio) dictations.get(audio.stream)?.hear(audio.pcm)
        return
      }
      const parsed = channelFrameSchema.safeParse(readJson(data))
      if (!parsed.success) return closeSocket(socket, protocolError)
      const frame = parsed.data
      try {
        if (frame.type === 'token') token = frame.sessionToken
        else if (frame.type === 'start') (dictations.get(frame.stream) ?? open(frame.stream)).receive(frame)
        else dictations.get(frame.stream)?.receive(frame)
      } catch (error) {
        refuseConnection(socket, error)
      }
    })
    socket.on('close', () => {
      for (const dictation of dictations.values()) this.leave(dictation)
    })
    return () => {
      for (const dictation of dictations.values()) dictation.signedOut()
      closeSocket(socket, { type: 'closed', code: closeCode.tokenRefused, reason: 'device_revoked' })
    }
  }
}

const protocolError: ClosedFrame = { type: 'closed', code: closeCode.protocolError, reason: 'protocol_error' }

function refuseConnection(socket: WebSocket, error: unknown): void {
  if (!(error instanceof Refusal)) throw error
  const code = error.status === 401 ? closeCode.tokenRefused : closeCode.forbidden
  closeSocket(socket, { type: 'closed', code, reason: error.code, error_code: error.code })
}

function sendJson(socket: WebSocket, value: unknown): void {
  if (socket.readyState === socket.OPEN) socket.send(JSON.stringify(value))
}

function closeSocket(socket: WebSocket, frame: ClosedFrame): void {
  sendJson(socket, frame)
  socket.close(frame.code, frame.reason)
}

const bytesOf = (data: RawData): Uint8Array =>
  Array.isArray(data) ? Buffer.concat(data) : data instanceof ArrayBuffer ? new Uint8Array(data) : data

function readJson(data: RawData): unknown {
  try {
    return JSON.parse(data.toString())
  } catch {
    return null
  }
}
