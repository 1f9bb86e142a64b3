import { once } from 'node:events'
import type { Readable } from 'node:stream'
import type { VirtualDesktop } from '../platform/virtual-desktop/virtual-desktop'

const SAMPLES_PER_MS = 16
const SECONDS_OF_NOISE = 3
const LOUDNESS = 8_000
/** Number of samples that identify a place in the noise: no two stretches of this length are alike. */
const STRETCH = 400

/**
 * Plays noise into the virtual microphone and notes when each part of it was audible. Where another program's
 * recording starts in that noise tells when the program began to record.
 */
export class NoiseClock {
  private readonly chunks: Buffer[] = []
  private length = 0
  /** When the clock's own recording began: the earliest of the estimates, since sound often arrives late. */
  private begin = Number.POSITIVE_INFINITY

  private constructor(private readonly stopListening: () => void) {}

  static async start(desktop: VirtualDesktop): Promise<NoiseClock> {
    const format = ['--raw', '--format=s16le', '--channels=1', '--rate=16000', '--latency-msec=5']
    const recorder = desktop.launch('parec', ['--device=microphone', ...format], {
      stdio: ['ignore', 'pipe', 'ignore'],
    })
    const clock = new NoiseClock(() => recorder.kill())
    const output = recorder.stdout as Readable
    output.on('data', chunk => clock.take(chunk))
    await once(output, 'data')
    void desktop.sound.speak({ samples: noise(), sampleRate: SAMPLES_PER_MS * 1000 })
    while (!clock.chunks.at(-1)!.some(byte => byte !== 0)) await once(output, 'data')
    return clock
  }

  /** Returns when the first sound in a recording was played into the microphone. */
  momentOf(recording: Int16Array): number {
    const first = recording.findIndex(sample => sample !== 0)
    const stretch = recording.subarray(first, first + STRETCH)
    const heard = toSamples(Buffer.concat(this.chunks))
    let best = { place: 0, likeness: 0 }
    for (let place = 0; place + STRETCH <= heard.length; place++) {
      let likeness = 0
      for (let index = 0; index < STRETCH; index++) likeness += heard[place + index]! * stretch[index]!
      if (likeness > best.likeness) best = { place, likeness }
    }
    return this.begin + best.place / SAMPLES_PER_MS
  }

  stop(): void {
    this.stopListening()
  }

  private take(chunk: Buffer): void {
    this.chunks.push(chunk)
    this.length += chunk.length / 2
    this.begin = Math.min(this.begin, performance.now() - this.length / SAMPLES_PER_MS)
  }
}

export function toSamples(bytes: Buffer): Int16Array {
  const samples = new Int16Array(bytes.length >> 1)
  for (let index = 0; index < samples.length; index++) samples[index] = bytes.readInt16LE(index * 2)
  return samples
}

function noise(): Int16Array {
  return Int16Array.from({ length: SAMPLES_PER_MS * 1000 * SECONDS_OF_NOISE }, () =>
    Math.round((Math.random() * 2 - 1) * LOUDNESS),
  )
}
