import type { ClosedFrame, DownFrame, UpFrame } from '../../speech/protocol'

/** How a stream ended: the fields of its `closed` frame. */
export type StreamEnd = Omit<ClosedFrame, 'type'>

export type SpeechFrame = Exclude<DownFrame, ClosedFrame>

export interface PipeListener {
  frame(frame: SpeechFrame): void
  /** Called once when the stream has ended. No frame comes after it. */
  ended(end: StreamEnd): void
}

/** The connection of one dictation to the back end, by a socket of its own or the persistent channel. */
export interface SpeechPipe {
  /** When the socket opened; `null` before that, while frames and sound are queued. */
  readonly connectedAt: number | null
  /** Sets the listener for the stream's frames and its end, in place of the listener before it. */
  listen(listener: PipeListener): void
  send(frame: UpFrame): void
  sendSound(pcm: Buffer): void
  /** Ends the stream from this side. The listener isn't called any more. */
  close(): void
}
