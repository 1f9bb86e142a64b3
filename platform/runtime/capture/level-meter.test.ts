import { expect, test } from 'vitest'
import { LevelMeter } from './level-meter'
import { BYTES_PER_SAMPLE, SAMPLE_RATE } from './wav'

/** Returns a second of noise. `loudness` is a share of the greatest possible. */
function noise(loudness: number): Buffer {
  const pcm = Buffer.alloc(SAMPLE_RATE * BYTES_PER_SAMPLE)
  for (let at = 0; at < pcm.length; at += BYTES_PER_SAMPLE) {
    pcm.writeInt16LE(Math.round((Math.random() * 2 - 1) * loudness * 32_767), at)
  }
  return pcm
}

test.each([
  ['silence', 0, 0, false],
  ['a quiet room', 0.002, 0, false],
  ['a voice', 0.1, 0.63, true],
  ['a shout', 1, 1, true],
])('%s of loudness %d has the level %d, and is activity: %s', (_, loudness, peak, isActivity) => {
  const meter = new LevelMeter()
  meter.push(noise(loudness))
  expect(meter.read().levels).toHaveLength(16)
  expect(meter.read().peak).toBeCloseTo(peak, 1)
  expect(meter.heardActivity).toBe(isActivity)
})
