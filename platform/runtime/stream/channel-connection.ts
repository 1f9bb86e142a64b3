import type { ParsedRequest } from '#shared/runtime/requests'
import { type DownFrame, type OnChannel, packChannelAudio, type UpFrame } from '../../speech/protocol'
import { BackEndSocket } from './back-end-socket'
import type { PipeListener, SpeechPipe, StreamEnd } from './speech-pipe'

export type ChannelConfig = ParsedRequest<'POST /channel/open'>

interface ConnectionListener {
  opened(): void
  /** Called once when the connection has ended or failed, unless `retire` was called before to close it. */
  ended(end: StreamEnd, httpStatus: number | null): void
}

/** One socket of the speech channel, and the dictations that it carries. */
export class ChannelConnection {
  readonly #socket: BackEndSocket<OnChannel<DownFrame>>
  readonly #dictations = new Map<number, PipeListener>()
  #pings: NodeJS.Timeout | undefined
  #isRetired = false

  constructor({ wsUrl, sessionToken, pingIntervalSec }: ChannelConfig, listener: ConnectionListener) {
    this.#socket = new BackEndSocket(wsUrl, sessionToken, {
      opened: () => {
        // A ping can wait in the queue behind much sound, so its answer has time until the next ping.
        const pause = pingIntervalSec * 1_000
        this.#pings = setInterval(() => this.checkAlive(pause), pause)
        listener.opened()
      },
      frame: frame => this.#deliver(frame),
      ended: (end, httpStatus) => {
        clearInterval(this.#pings)
        const dictations = [...this.#dictations.values()]
        this.#dictations.clear()
        for (const dictation of dictations) dictation.ended(end)
        if (!this.#isRetired) listener.ended(end, httpStatus)
      },
    })
  }

  get connectedAt(): number | null {
    return this.#socket.connectedAt
  }

  send(frame: object): void {
    this.#socket.send(frame)
  }

  checkAlive(patienceMs: number): void {
    this.#socket.checkAlive(patienceMs)
  }

  openPipe(stream: number): SpeechPipe {
    return {
      connectedAt: this.connectedAt,
      listen: listener => void this.#dictations.set(stream, listener),
      send: (frame: UpFrame) => this.send({ ...frame, stream }),
      sendSound: pcm => this.#socket.sendBytes(packChannelAudio(stream, pcm)),
      close: () => this.#forget(stream),
    }
  }

  /** Closes the connection as soon as the dictations on it have ended. */
  retire(): void {
    this.#isRetired = true
    this.#closeIfDone()
  }

  #deliver({ stream, ...frame }: OnChannel<DownFrame>): void {
    const dictation = this.#dictations.get(stream)
    if (frame.type === 'closed') {
      const { type: _, ...end } = frame
      this.#forget(stream)
      dictation?.ended(end)
    } else {
      dictation?.frame(frame)
    }
  }

  #forget(stream: number): void {
    this.#dictations.delete(stream)
    this.#closeIfDone()
  }

  #closeIfDone(): void {
    if (!this.#isRetired || this.#dictations.size > 0) return
    clearInterval(this.#pings)
    this.#socket.close()
  }
}
