import type { DownFrame, UpFrame } from '../../speech/protocol'
import { BackEndSocket } from './back-end-socket'
import type { PipeListener, SpeechPipe, StreamEnd } from './speech-pipe'

/** A socket that carries one dictation. */
export class SocketPipe implements SpeechPipe {
  readonly #socket: BackEndSocket<DownFrame>
  /** The listener for frames. Set it by `listen` right after creating the pipe, before a frame can arrive. */
  #listener!: PipeListener

  constructor(url: string, sessionToken: string) {
    this.#socket = new BackEndSocket<DownFrame>(url, sessionToken, {
      frame: frame => {
        if (frame.type !== 'closed') return this.#listener.frame(frame)
        this.#socket.close()
        const { type: _, ...end } = frame
        this.#listener.ended(end)
      },
      ended: (end: StreamEnd) => this.#listener.ended(end),
    })
  }

  get connectedAt(): number | null {
    return this.#socket.connectedAt
  }

  listen(listener: PipeListener): void {
    this.#listener = listener
  }

  send(frame: UpFrame): void {
    this.#socket.send(frame)
  }

  sendSound(pcm: Buffer): void {
    this.#socket.sendBytes(pcm)
  }

  close(): void {
    this.#socket.close()
  }
}
