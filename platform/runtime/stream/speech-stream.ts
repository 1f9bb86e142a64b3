import type { Emit } from '#shared/runtime/events'
import type { StartFrame, StopFrame } from '../../speech/protocol'
import { BYTES_PER_SAMPLE } from '../capture/wav'
import type { SoundQueue } from './sound-queue'
import type { SpeechFrame, SpeechPipe, StreamEnd } from './speech-pipe'

/**
 * After a stop, the stream fails when the back end sends nothing for this long. The text may take longer, but
 * frames arrive in between.
 */
const SILENCE_AFTER_STOP_MS = 30_000

export interface PolishError {
  code: string
  message: string
  category?: string
  details?: Record<string, unknown>
}

/** The outcome of a stream that has ended. */
export interface StreamResult {
  end: StreamEnd
  /** Whether the back end has recognised all of the sound. */
  isTranscriptWhole: boolean
  segments: string[]
  polished: string | null
  polishError: PolishError | null
}

export interface SpeechStreamParts {
  sessionId: string
  pipe: SpeechPipe
  start: StartFrame
  /** Whether the back end reports when it is ready. If not, it counts as ready once it has started. */
  serverReadyEvent: boolean
  sound: SoundQueue
  emit: Emit
}

/**
 * The exchange of one dictation with the back end. Sends the queued sound and all that follows, and emits the
 * back end's frames as events.
 */
export class SpeechStream {
  /** Settles when the stream is over, however it ends. */
  readonly result: Promise<StreamResult>
  readonly #parts: SpeechStreamParts
  readonly #sid: string
  readonly #frameBytes: number
  readonly #startAskedAt = Date.now()
  readonly #segments: string[] = []
  #settle!: (result: StreamResult) => void
  #partial = ''
  #isFlowing = false
  #sentSamples = 0
  #stop: StopFrame | null = null
  #isStopSent = false
  #isTranscriptWhole = false
  #endsWithTranscript = false
  #polished: string | null = null
  #polishError: PolishError | null = null
  #silence: NodeJS.Timeout | undefined
  #isOver = false

  constructor(parts: SpeechStreamParts) {
    this.#parts = parts
    this.#sid = parts.sessionId
    const { sampleRate, channels, frameMs } = parts.start
    this.#frameBytes = Math.floor((sampleRate * frameMs) / 1000) * channels * BYTES_PER_SAMPLE
    this.result = new Promise(resolve => {
      this.#settle = resolve
    })
    parts.pipe.listen({ frame: frame => this.#take(frame), ended: end => this.#end(end) })
    parts.pipe.send(parts.start)
  }

  get visibleText(): string {
    return this.#segments.join('') + this.#partial
  }

  get sentSamples(): number {
    return this.#sentSamples
  }

  get isOver(): boolean {
    return this.#isOver
  }

  /** Sends the queued sound. To be called whenever sound was added to the queue. */
  sendSound(): void {
    if (!this.#isFlowing || this.#isStopSent) return
    // The first piece is sent at once, however short, so that the back end can start to recognise.
    if (this.#sentSamples === 0) this.#sendPiece(this.#parts.sound.take(this.#frameBytes) ?? this.#rest())
    for (let piece = this.#next(); piece; piece = this.#next()) this.#sendPiece(piece)
    if (this.#stop) this.#sendStop(this.#stop)
  }

  /** Asks for the text once all sound is sent. Nothing may be added to the queue after it. */
  stop(frame: StopFrame): void {
    if (this.#isOver) return
    this.#stop = frame
    this.#expectAnswer()
    this.sendSound()
  }

  cancel(): void {
    if (this.#isOver) return
    this.#parts.pipe.send({ type: 'cancel' })
    this.#parts.pipe.close()
    this.#end({ code: 1000, reason: '' })
  }

  /** Ends the stream as soon as the transcript is complete, without waiting for the polished text. */
  endWithTranscript(): void {
    this.#endsWithTranscript = true
    if (this.#isTranscriptWhole) this.cancel()
  }

  #next(): Buffer | null {
    return this.#parts.sound.take(this.#frameBytes)
  }

  #rest(): Buffer | null {
    return this.#parts.sound.takeRest()
  }

  #sendPiece(pcm: Buffer | null): void {
    if (!pcm) return
    this.#parts.pipe.sendSound(pcm)
    if (this.#sentSamples === 0) {
      this.#parts.emit({ event: 'first-frame-sent', sid: this.#sid, sent_at: Date.now() })
    }
    this.#sentSamples += pcm.length / BYTES_PER_SAMPLE
  }

  #sendStop(frame: StopFrame): void {
    this.#sendPiece(this.#rest())
    this.#parts.pipe.send(frame)
    this.#isStopSent = true
    this.#parts.emit({ event: 'stop-sent', sid: this.#sid, sent_at: Date.now() })
  }

  #take(frame: SpeechFrame): void {
    const { emit } = this.#parts
    const sid = this.#sid
    if (this.#stop) this.#expectAnswer()
    switch (frame.type) {
      case 'started':
        emit({ event: 'asr-session-started', sid, backend_session_id: frame.backend_session_id })
        this.#isFlowing = true
        this.sendSound()
        if (!this.#parts.serverReadyEvent) this.#tellReady()
        break
      case 'ready':
        if (this.#parts.serverReadyEvent) this.#tellReady()
        break
      case 'partial':
        this.#partial = frame.text
        emit({ event: 'asr-partial', sid, text: frame.text })
        this.#tellVisible()
        break
      case 'final':
        this.#segments.push(frame.text)
        this.#partial = ''
        emit({ event: 'asr-final', sid, text: frame.text })
        this.#tellVisible()
        break
      case 'usage':
        emit({ event: 'asr-usage', sid, used_ms: frame.used_ms, remaining_ms: frame.remaining_ms })
        break
      case 'asr-done':
        this.#isTranscriptWhole = true
        emit({ event: 'asr-done', sid })
        if (this.#endsWithTranscript) this.cancel()
        break
      case 'polish-delta':
        emit({ event: 'polish-delta', sid, text: frame.text })
        break
      case 'polish-done': {
        const { type: _, ...polish } = frame
        this.#polished = frame.full_text
        emit({ event: 'polish-done', sid, ...polish, received_at: Date.now() })
        break
      }
      case 'polish-error': {
        const { type: _, ...error } = frame
        this.#polishError = error
        emit({ event: 'polish-error', sid, ...error })
        break
      }
    }
  }

  #tellReady(): void {
    const connectedAt = this.#parts.pipe.connectedAt ?? this.#startAskedAt
    this.#parts.emit({
      event: 'asr-ready',
      sid: this.#sid,
      ws_connected_at: connectedAt,
      start_frame_sent_at: Math.max(connectedAt, this.#startAskedAt),
      ready_at: Date.now(),
    })
  }

  #tellVisible(): void {
    this.#parts.emit({
      event: 'asr-visible',
      sid: this.#sid,
      visible_text: this.visibleText,
      partial_text: this.#partial,
      committed_text: this.#segments.join(''),
    })
  }

  #expectAnswer(): void {
    clearTimeout(this.#silence)
    this.#silence = setTimeout(() => {
      this.#parts.pipe.close()
      this.#end({ code: 1006, reason: 'timeout' })
    }, SILENCE_AFTER_STOP_MS)
  }

  #end(end: StreamEnd): void {
    if (this.#isOver) return
    this.#isOver = true
    this.#isFlowing = false
    clearTimeout(this.#silence)
    this.#settle({
      end,
      isTranscriptWhole: this.#isTranscriptWhole,
      segments: this.#segments,
      polished: this.#polished,
      polishError: this.#polishError,
    })
  }
}
