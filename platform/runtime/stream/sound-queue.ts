import { BYTES_PER_SAMPLE, SAMPLE_RATE } from '../capture/wav'

/**
 * The queue keeps this much of the newest sound. No start of a dictation takes longer, and without a stream
 * the queue must not grow for ever.
 */
const KEPT_SECONDS = 60

/** Recorded sound that waits to be sent to the back end. */
export class SoundQueue {
  #chunks: Buffer[] = []
  #bytes = 0
  #droppedBytes = 0
  readonly #keptBytes: number

  constructor(keptSeconds = KEPT_SECONDS) {
    this.#keptBytes = keptSeconds * SAMPLE_RATE * BYTES_PER_SAMPLE
  }

  push(pcm: Buffer): void {
    this.#chunks.push(pcm)
    this.#bytes += pcm.length
    while (this.#bytes > this.#keptBytes) {
      const oldest = this.#chunks.shift()!
      this.#bytes -= oldest.length
      this.#droppedBytes += oldest.length
    }
  }

  get droppedSamples(): number {
    return this.#droppedBytes / BYTES_PER_SAMPLE
  }

  /** Takes the next piece of sound of exactly this length; `null` while the queue has less. */
  take(bytes: number): Buffer | null {
    if (this.#bytes < bytes || bytes === 0) return null
    const waiting = this.#chunks.length === 1 ? this.#chunks[0]! : Buffer.concat(this.#chunks)
    this.#chunks = waiting.length > bytes ? [waiting.subarray(bytes)] : []
    this.#bytes -= bytes
    return waiting.subarray(0, bytes)
  }

  takeRest(): Buffer | null {
    return this.take(this.#bytes)
  }
}
