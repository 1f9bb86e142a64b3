import {
  closeCode,
  type DownFrame,
  type OnChannel,
  packChannelAudio,
  type TokenFrame,
  type UpFrame,
} from '../../speech/protocol'
import type { Emit } from '../events'
import { BackEndSocket } from './back-end-socket'
import type { PipeListener, SpeechPipe, StreamEnd } from './speech-pipe'

const PATIENCE_MS = 5_000
const FIRST_RECONNECT_MS = 1_000
const LAST_RECONNECT_MS = 30_000

export interface ChannelConfig {
  wsUrl: string
  sessionToken: string
  pingIntervalSec: number
  reconnectJitterMs: number
}

/** One socket that stays open and carries every dictation. */
export class SpeechChannel {
  readonly #emit: Emit
  readonly #listeners = new Map<number, PipeListener>()
  #config: ChannelConfig | null = null
  #socket: BackEndSocket<OnChannel<DownFrame>> | null = null
  #pings: NodeJS.Timeout | undefined
  #retry: NodeJS.Timeout | undefined
  #attempt = 0
  #lastStream = 0

  constructor(emit: Emit) {
    this.#emit = emit
  }

  get isAvailable(): boolean {
    return this.#socket?.connectedAt != null
  }

  open(config: ChannelConfig): void {
    this.close()
    this.#config = config
    this.#attempt = 0
    this.#connect()
  }

  /** The next connection uses the new token; the back end learns it at once. */
  renewToken(sessionToken: string): void {
    if (!this.#config) return
    this.#config = { ...this.#config, sessionToken }
    const frame: TokenFrame = { type: 'token', sessionToken }
    this.#socket?.send(frame)
  }

  /** The network is back: don't wait for the next attempt, and don't trust the old socket. */
  reconnect(): void {
    if (!this.#config) return
    if (this.isAvailable) {
      this.#socket?.checkAlive(PATIENCE_MS)
    } else {
      this.#socket?.close()
      this.#connect()
    }
  }

  close(): void {
    this.#config = null
    this.#socket?.close()
    this.#disconnected({ code: closeCode.normal, reason: '' })
  }

  /** A stream of its own for one dictation. */
  openPipe(): SpeechPipe {
    const stream = ++this.#lastStream
    const socket = this.#socket
    return {
      connectedAt: socket?.connectedAt ?? null,
      listen: listener => void this.#listeners.set(stream, listener),
      send: (frame: UpFrame) => socket?.send({ ...frame, stream }),
      sendSound: pcm => socket?.sendBytes(packChannelAudio(stream, pcm)),
      close: () => void this.#listeners.delete(stream),
    }
  }

  #connect(): void {
    clearTimeout(this.#retry)
    const config = this.#config!
    this.#socket = new BackEndSocket<OnChannel<DownFrame>>(config.wsUrl, config.sessionToken, {
      opened: () => {
        this.#attempt = 0
        // A ping may wait behind much sound: its answer has time until the next one.
        const pause = config.pingIntervalSec * 1_000
        this.#pings = setInterval(() => this.#socket?.checkAlive(pause), pause)
        this.#emit({ event: 'channel-ready' })
      },
      frame: frame => this.#deliver(frame),
      ended: (end, httpStatus) => {
        this.#disconnected(end)
        const refusal = refusalCode(end, httpStatus)
        if (refusal === null) return this.#tryAgain(end, httpStatus)
        this.#config = null
        this.#emit({ event: 'channel-rejected', code: refusal, reason: end.error_code ?? end.reason })
      },
    })
  }

  #deliver({ stream, ...frame }: OnChannel<DownFrame>): void {
    const listener = this.#listeners.get(stream)
    if (frame.type === 'closed') {
      const { type: _, ...end } = frame
      this.#listeners.delete(stream)
      listener?.ended(end)
    } else {
      listener?.frame(frame)
    }
  }

  #disconnected(end: StreamEnd): void {
    clearInterval(this.#pings)
    clearTimeout(this.#retry)
    this.#socket = null
    const listeners = [...this.#listeners.values()]
    this.#listeners.clear()
    for (const listener of listeners) listener.ended(end)
  }

  #tryAgain(end: StreamEnd, httpStatus: number | null): void {
    this.#attempt += 1
    this.#emit({
      event: 'channel-unavailable',
      code: end.error_code ?? end.reason,
      http_status: httpStatus,
      attempt: this.#attempt,
    })
    const pause = Math.min(LAST_RECONNECT_MS, FIRST_RECONNECT_MS * 2 ** (this.#attempt - 1))
    const jitter = Math.random() * this.#config!.reconnectJitterMs
    this.#retry = setTimeout(() => this.#connect(), pause + jitter)
  }
}

/** A credential that was refused isn't tried again: the close code that says so, else null. */
function refusalCode(end: StreamEnd, httpStatus: number | null): number | null {
  if (httpStatus === 401) return closeCode.tokenRefused
  if (httpStatus === 403) return closeCode.forbidden
  const isRefusal = end.code === closeCode.tokenRefused || end.code === closeCode.forbidden
  return isRefusal ? end.code : null
}
