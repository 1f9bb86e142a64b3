/*
 * Checks that the waveform depends only on the id and stays within its limits, and that playback
 * times are cut to whole seconds.
 */
import { expect, test } from 'vitest'
import { buildPseudoWaveform, formatPlaybackTime } from './waveform'

test('each recording has a waveform of its own, always the same', () => {
  const bars = buildPseudoWaveform('a1b2c3')
  expect(bars).toEqual(buildPseudoWaveform('a1b2c3'))
  expect(bars).not.toEqual(buildPseudoWaveform('a1b2c4'))
  // The curve starts at 0, so the first bar gets the lowest height, 3.
  expect([bars.length, bars[0]]).toEqual([52, 3])
  expect(Math.min(...bars)).toBeGreaterThanOrEqual(3)
  // No bar exceeds 18 × 1.25 = 22.5 before rounding.
  expect(Math.max(...bars)).toBeLessThanOrEqual(23)
})

// Minutes aren't turned into hours, and a length that isn't finite is shown as zero.
test.each([
  [0, '0:00'],
  [9.99, '0:09'],
  [61, '1:01'],
  [3600, '60:00'],
  [Number.POSITIVE_INFINITY, '0:00'],
  [Number.NaN, '0:00'],
])('%s seconds are shown as %s', (seconds, text) => {
  expect(formatPlaybackTime(seconds)).toBe(text)
})
