import type { ClosedFrame, DownFrame, UpFrame } from '../../speech/protocol'

/** How a stream ended: the fields of its `closed` frame. */
export type StreamEnd = Omit<ClosedFrame, 'type'>

export type SpeechFrame = Exclude<DownFrame, ClosedFrame>

export interface PipeListener {
  frame(frame: SpeechFrame): void
  /** Called once when the stream has ended. No frame comes after it. */
  ended(end: StreamEnd): void
}

/**
 * The connection of one dictation to the back end, over a socket of its own or over the persistent channel.
 */
export interface SpeechPipe {
  /**
   * When the socket opened, or `null` while it hasn't. Frames and sound sent earlier are queued until then.
   */
  readonly connectedAt: number | null
  /** Sets the listener, which replaces the one before it. */
  listen(listener: PipeListener): void
  send(frame: UpFrame): void
  sendSound(pcm: Buffer): void
  /** Ends the stream from this side. The listener isn't called any more. */
  close(): void
}
