import type { Emit } from '#shared/runtime/events'
import type { StartFrame, StopFrame } from '../../speech/protocol'
import { type AudioLevels, LevelMeter } from '../capture/level-meter'
import type { Microphone, MicrophoneListener } from '../capture/microphone'
import { RecordingFile } from '../capture/recording-file'
import { RuntimeFailure } from '../failure'
import { SoundQueue } from '../stream/sound-queue'
import type { SpeechPipe } from '../stream/speech-pipe'
import { SpeechStream, type StreamResult } from '../stream/speech-stream'
import { failureOfStream } from './stream-failure'

const ENGINE = 'online-asr'

export interface DictationParts {
  id: string
  recordingsFolder: string
  openMicrophone(listener: MicrophoneListener): Promise<Microphone>
  emit: Emit
}

export interface Transcript {
  rawText: string
  segments: string[]
  finalText: string
  latencyMs: number
  engine: string
  audioActivityDetected: boolean
  isMicrophoneMuted: boolean
  polishError?: StreamResult['polishError']
}

/**
 * One recording and its conversion to text. Sound is queued from the first moment, so the stream to the back
 * end can be attached later, even when the microphone is closed again.
 */
export class Dictation {
  readonly id: string
  readonly #emit: Emit
  readonly #file: RecordingFile
  readonly #sound = new SoundQueue()
  readonly #meter = new LevelMeter()
  #microphone!: Microphone
  #stream: SpeechStream | null = null
  /** Resolves when the stream has ended and its last event was emitted. */
  #streamEnd: Promise<StreamResult> | null = null
  #release: Promise<void> | null = null
  #stopping: Promise<Transcript> | null = null
  #isEnding = false

  private constructor({ id, emit }: DictationParts, file: RecordingFile) {
    this.id = id
    this.#emit = emit
    this.#file = file
  }

  /** Opens the microphone and starts to record. Resolves once the microphone records. */
  static async start(parts: DictationParts): Promise<Dictation> {
    const file = new RecordingFile(parts.recordingsFolder, parts.id)
    const dictation = new Dictation(parts, file)
    try {
      dictation.#microphone = await parts.openMicrophone({
        sound: pcm => dictation.#take(pcm),
        lost: () => dictation.loseMicrophone(),
      })
    } catch (error) {
      await file.discard()
      throw error
    }
    return dictation
  }

  get isCapturing(): boolean {
    return this.#release === null
  }

  /** Whether the speech stream is open. Meanwhile the back end may refuse this device a second one. */
  get isStreaming(): boolean {
    return this.#stream !== null && !this.#stream.isOver
  }

  /** Whether the speech stream has ended. The dictation can't produce any more text then. */
  get isOver(): boolean {
    return this.#stream?.isOver ?? false
  }

  levels(): AudioLevels {
    return this.#meter.read()
  }

  attach(pipe: SpeechPipe, start: StartFrame, serverReadyEvent: boolean): void {
    if (this.#stream) throw new RuntimeFailure('already_attached', 'The session has its stream', CONFLICT)
    const stream = new SpeechStream({
      sessionId: this.id,
      pipe,
      start,
      serverReadyEvent,
      sound: this.#sound,
      emit: this.#emit,
    })
    this.#stream = stream
    this.#streamEnd = stream.result.then(result => this.#tellEnd(result))
    void this.#isMuted().then(isMuted => {
      if (isMuted && this.isCapturing) this.#tellProblem('mic_muted')
    })
  }

  /** Closes the microphone. Resolves when it is free and the recording is complete on disk. */
  async releaseCapture(): Promise<void> {
    await this.#closeMicrophone()
    await this.#file.finish()
  }

  stop(frame: StopFrame): Promise<Transcript> {
    // A second stop with `skipPolish` means that the user no longer waits for the polished text: the
    // transcript is enough.
    if (this.#stopping && frame.skipPolish) this.#stream?.endWithTranscript()
    this.#stopping ??= this.#stop(frame)
    return this.#stopping
  }

  async cancel(): Promise<void> {
    this.#isEnding = true
    await this.#closeMicrophone()
    this.#stream?.cancel()
    await Promise.all([this.#streamEnd, this.#file.discard()])
  }

  /** Called when the microphone is gone. The sound until then can still be turned into text by `stop`. */
  loseMicrophone(): void {
    if (this.#release) return
    void this.releaseCapture()
    this.#tellProblem('mic_not_found')
  }

  async #stop(frame: StopFrame): Promise<Transcript> {
    const askedAt = Date.now()
    this.#isEnding = true
    await this.#closeMicrophone()
    const stream = this.#stream
    if (!stream || !this.#streamEnd) {
      await this.#file.finish()
      throw new RuntimeFailure('connection_error', 'The session has no speech stream', CONFLICT)
    }
    stream.stop(frame)
    const [result, isMicrophoneMuted] = await Promise.all([
      this.#streamEnd,
      this.#isMuted(),
      this.#file.finish(),
    ])
    const failure = failureOfStream(result)
    if (failure) throw failure
    const rawText = result.segments.join('')
    return {
      rawText,
      segments: result.segments,
      finalText: result.polished ?? rawText,
      latencyMs: Date.now() - askedAt,
      engine: ENGINE,
      audioActivityDetected: this.#meter.heardActivity,
      isMicrophoneMuted,
      ...(result.polishError && { polishError: result.polishError }),
    }
  }

  /** Whether nothing was heard because the microphone is muted. */
  async #isMuted(): Promise<boolean> {
    return !this.#meter.heardActivity && Boolean(await this.#microphone.isMuted?.())
  }

  #take(pcm: Buffer): void {
    this.#file.write(pcm)
    this.#meter.push(pcm)
    this.#sound.push(pcm)
    this.#stream?.sendSound()
  }

  #closeMicrophone(): Promise<void> {
    this.#release ??= this.#microphone.release().then(() => {
      this.#emit({ event: 'capture-stopped', sid: this.id })
    })
    return this.#release
  }

  /**
   * Reports the end of the stream. If the stream has ended while the user was speaking, the microphone is
   * closed, too.
   */
  async #tellEnd(result: StreamResult): Promise<StreamResult> {
    if (!this.#isEnding) {
      await this.releaseCapture()
      this.#tellProblem(result.end.error_code ?? result.end.reason)
    }
    this.#emit({ event: 'ws-close', sid: this.id, ...result.end })
    return result
  }

  #tellProblem(reason: string): void {
    this.#emit({
      event: 'session-streaming-ended',
      sessionId: this.id,
      engine: ENGINE,
      reason,
      finalText: this.#stream?.visibleText ?? '',
    })
  }
}

const CONFLICT = { status: 409, category: 'connection' }
