import { expect, test } from 'vitest'
import { INITIAL_WAVE, nextSpeakingWave } from './speaking-preview'

test('the preview keeps the dots moving within the pill, and after a pause they continue from where they were', () => {
  let wave = INITIAL_WAVE
  const heights: number[] = []
  for (let frame = 0; frame < 600; frame++) {
    wave = nextSpeakingWave(wave, 1000 / 60)
    heights.push(...wave.columns.map(({ lead }) => Math.abs(lead)))
  }
  expect(Math.max(...heights)).toBeGreaterThan(8)
  expect(Math.max(...heights)).toBeLessThan(10.6)
  expect(nextSpeakingWave(wave, 500)).toEqual(nextSpeakingWave(wave, 50))
})
