import { expect, test } from 'vitest'
import { FIRST_WORDS, speakOn } from './speaking-preview'

test('the preview keeps the dots moving within the pill, and after a pause they continue from where they were', () => {
  let wave = FIRST_WORDS
  const heights: number[] = []
  for (let frame = 0; frame < 600; frame++) {
    wave = speakOn(wave, 1000 / 60)
    heights.push(...wave.columns.map(({ lead }) => Math.abs(lead)))
  }
  expect(Math.max(...heights)).toBeGreaterThan(8)
  expect(Math.max(...heights)).toBeLessThan(10.6)
  expect(speakOn(wave, 500)).toEqual(speakOn(wave, 50))
})
