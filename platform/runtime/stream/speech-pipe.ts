import type { ClosedFrame, DownFrame, UpFrame } from '../../speech/protocol'

/** How a stream ended, in the words of its closing frame. */
export type StreamEnd = Omit<ClosedFrame, 'type'>

export type SpeechFrame = Exclude<DownFrame, ClosedFrame>

export interface PipeListener {
  frame(frame: SpeechFrame): void
  /** Told once; nothing comes after it. */
  ended(end: StreamEnd): void
}

/** The way of one dictation to the back end and back, over a socket of its own or over the channel. */
export interface SpeechPipe {
  /** When the socket opened, or null while it hasn't. What is sent before goes out then. */
  readonly connectedAt: number | null
  /** Frames go to the newest listener alone. */
  listen(listener: PipeListener): void
  send(frame: UpFrame): void
  sendSound(pcm: Buffer): void
  /** Ends the stream from this side; the listener hears nothing of it. */
  close(): void
}
