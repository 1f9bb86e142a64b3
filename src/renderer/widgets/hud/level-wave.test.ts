import { expect, test } from 'vitest'
import { hasComeToRest, type LevelWave, nextWave, RESTING_WAVE } from './level-wave'

function after(frames: number, level: number, wave: LevelWave, wantsLessMotion = false): LevelWave {
  let next = wave
  for (let frame = 0; frame < frames; frame++) next = nextWave(next, level, 1000 / 60, wantsLessMotion)
  return next
}
const height = ({ columns }: LevelWave) => Math.max(...columns.map(({ lead }) => Math.abs(lead)))

test('speech moves the dots, a quiet room does not, and the dots come to rest after the last word', () => {
  expect(height(after(60, 0.08, RESTING_WAVE))).toBe(0)
  const speaking = after(60, 0.8, RESTING_WAVE)
  expect(height(speaking)).toBeGreaterThan(4)
  expect(height(after(60, 0.8, RESTING_WAVE, true))).toBeLessThan(6.4)
  expect(hasComeToRest(speaking, 0)).toBe(false)
  expect(hasComeToRest(after(60, 0, speaking), 0)).toBe(true)
})

test('after a pause in rendering, the dots continue from where they were', () => {
  const wave = after(10, 0.5, RESTING_WAVE)
  expect(nextWave(wave, 0.5, 5000, false)).toEqual(nextWave(wave, 0.5, 50, false))
})
