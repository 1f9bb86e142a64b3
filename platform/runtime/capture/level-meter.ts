import { BYTES_PER_SAMPLE, SAMPLE_RATE } from './wav'

const WINDOW_SAMPLES = (SAMPLE_RATE * 32) / 1000
const KEPT_WINDOWS = 16
/**
 * The reported peak is the loudest of this many windows. They last longer than the time between two updates
 * of the level display, so it misses no syllable.
 */
const PEAK_WINDOWS = 3

/** Loudness in dB of full scale at which the level display is empty, as in a silent room, and full. */
const SILENT_DB = -50
const FULL_DB = -10

const ACTIVE_LEVEL = 0.2
const ACTIVE_WINDOWS = 8

export interface AudioLevels {
  levels: number[]
  peak: number
}

/**
 * Measures the loudness of a recording in windows of 32 ms, and whether enough of them were as loud as a
 * voice.
 */
export class LevelMeter {
  readonly #levels: number[] = new Array(KEPT_WINDOWS).fill(0)
  #energy = 0
  #samples = 0
  #activeWindows = 0

  push(pcm: Buffer): void {
    for (let at = 0; at + 1 < pcm.length; at += BYTES_PER_SAMPLE) {
      const sample = pcm.readInt16LE(at) / 0x8000
      this.#energy += sample * sample
      this.#samples += 1
      if (this.#samples === WINDOW_SAMPLES) this.#closeWindow()
    }
  }

  read(): AudioLevels {
    return { levels: [...this.#levels], peak: Math.max(...this.#levels.slice(-PEAK_WINDOWS)) }
  }

  get heardActivity(): boolean {
    return this.#activeWindows >= ACTIVE_WINDOWS
  }

  #closeWindow(): void {
    const loudness = 10 * Math.log10(this.#energy / WINDOW_SAMPLES + 1e-12)
    const level = Math.min(1, Math.max(0, (loudness - SILENT_DB) / (FULL_DB - SILENT_DB)))
    this.#levels.shift()
    this.#levels.push(level)
    if (level >= ACTIVE_LEVEL) this.#activeWindows += 1
    this.#energy = 0
    this.#samples = 0
  }
}
