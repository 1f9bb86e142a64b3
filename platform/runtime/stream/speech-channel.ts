import type { Emit } from '#shared/runtime/events'
import { closeCode, type TokenFrame } from '../../speech/protocol'
import { type ChannelConfig, ChannelConnection } from './channel-connection'
import type { SpeechPipe, StreamEnd } from './speech-pipe'

const PATIENCE_MS = 5_000
const FIRST_RECONNECT_MS = 1_000
const LAST_RECONNECT_MS = 30_000

/** The persistent connection to the back end, which can carry any number of dictations. */
export class SpeechChannel {
  readonly #emit: Emit
  #config: ChannelConfig | null = null
  #connection: ChannelConnection | null = null
  #retry: NodeJS.Timeout | undefined
  #attempt = 0
  #lastStream = 0

  constructor(emit: Emit) {
    this.#emit = emit
  }

  get isAvailable(): boolean {
    return this.#connection?.connectedAt != null
  }

  open(config: ChannelConfig): void {
    this.close()
    this.#config = config
    this.#attempt = 0
    this.#connect()
  }

  /**
   * Replaces the token that the back end requires for speech, on the current connection and on later ones.
   */
  renewToken(sessionToken: string): void {
    if (!this.#config) return
    this.#config = { ...this.#config, sessionToken }
    const frame: TokenFrame = { type: 'token', sessionToken }
    this.#connection?.send(frame)
  }

  /**
   * Called when the network is back. Connects at once instead of waiting for the next attempt, or checks
   * whether the open connection still works.
   */
  reconnect(): void {
    if (!this.#config) return
    if (this.isAvailable) {
      this.#connection?.checkAlive(PATIENCE_MS)
    } else {
      this.#connection?.retire()
      this.#connect()
    }
  }

  /**
   * Closes the channel for new dictations. A running one goes on to its end: the screen may have been locked
   * in the middle of it.
   */
  close(): void {
    clearTimeout(this.#retry)
    this.#config = null
    this.#connection?.retire()
    this.#connection = null
  }

  /** A stream of its own for one dictation; null while there is no connection. */
  openPipe(): SpeechPipe | null {
    return this.isAvailable ? this.#connection!.openPipe(++this.#lastStream) : null
  }

  #connect(): void {
    clearTimeout(this.#retry)
    this.#connection = new ChannelConnection(this.#config!, {
      opened: () => {
        this.#attempt = 0
        this.#emit({ event: 'channel-ready' })
      },
      ended: (end, httpStatus) => {
        this.#connection = null
        const refusal = refusalCode(end, httpStatus)
        if (refusal === null) return this.#tryAgain(end, httpStatus)
        this.#config = null
        this.#emit({ event: 'channel-rejected', code: refusal, reason: end.error_code ?? end.reason })
      },
    })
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

/**
 * The close code if the back end has refused the token or its user, so that another attempt is useless;
 * `null` otherwise.
 */
function refusalCode(end: StreamEnd, httpStatus: number | null): number | null {
  if (httpStatus === 401) return closeCode.tokenRefused
  if (httpStatus === 403) return closeCode.forbidden
  const isRefusal = end.code === closeCode.tokenRefused || end.code === closeCode.forbidden
  return isRefusal ? end.code : null
}
