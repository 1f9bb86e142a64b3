// Computes how the loudness of the voice moves the dots of the level meter.

/** Levels up to this one are background noise, not speech. */
export const SILENCE = 0.09
const FRAME_MS = 16.67
const LONGEST_STEP_MS = 50
const REACH = 11.4
const REACH_WITH_LESS_MOTION = 6.4

export const WAVE_COLUMNS = [
  { frequency: 8.8, phase: 0.2, amplitude: 0.78 },
  { frequency: 11.4, phase: 2.3, amplitude: 0.94 },
  { frequency: 7.9, phase: 4.1, amplitude: 1 },
  { frequency: 12.2, phase: 1.1, amplitude: 0.94 },
  { frequency: 9.8, phase: 3.4, amplitude: 0.78 },
]

/** How far the leading dot of a column is from the middle, and the fainter dot that follows it. */
export interface WaveColumn {
  lead: number
  echo: number
}

export interface LevelWave {
  /** The level that the dots show follows the measured one: quickly when it rises, slowly when it falls. */
  level: number
  time: number
  columns: WaveColumn[]
}

export const RESTING_WAVE: LevelWave = {
  level: 0,
  time: 0.7,
  columns: WAVE_COLUMNS.map(() => ({ lead: 0, echo: 0 })),
}

/** How far a level moves the dots (0 to 1). The curve is steep for quiet speech, so that it shows clearly. */
export function shapedLevel(level: number): number {
  if (level <= SILENCE) return 0
  const strength = (level - SILENCE) / (1 - SILENCE)
  const onset = Math.min(1, strength / 0.14)
  return Math.min(1, onset ** 2 * (3 - 2 * onset) * strength ** 0.65)
}

/** The dots of the level meter `elapsedMs` later. `target` is the level measured last. */
export function nextWave(
  wave: LevelWave,
  target: number,
  elapsedMs: number,
  wantsLessMotion: boolean,
): LevelWave {
  const step = stepOf(elapsedMs)
  const level =
    wave.level + (target - wave.level) * (1 - (target > wave.level ? 0.64 : 0.82) ** (step / FRAME_MS))
  const time = wave.time + (step / 1000) * (wantsLessMotion ? 0.45 : 1)
  const reach = shapedLevel(level) * (wantsLessMotion ? REACH_WITH_LESS_MOTION : REACH)
  return { level, time, columns: moveColumns(wave.columns, time, reach, step) }
}

/** The time by which the wave advances, limited so that the dots don't jump after a pause in rendering. */
export const stepOf = (elapsedMs: number) => Math.min(LONGEST_STEP_MS, Math.max(0, elapsedMs))

/** The positions of the dots at `time`, which is `stepMs` after the positions in `columns`. */
export function moveColumns(
  columns: WaveColumn[],
  time: number,
  reach: number,
  stepMs: number,
): WaveColumn[] {
  const lag = 0.78 ** (stepMs / FRAME_MS)
  return WAVE_COLUMNS.map(({ frequency, phase, amplitude }, index) => {
    const height = Math.sin(time * frequency + phase)
    const lead = Math.sign(height) * Math.abs(height) ** 0.78 * amplitude * reach
    const { echo } = columns[index]!
    return { lead, echo: echo + (lead - echo) * (1 - lag) }
  })
}

export function hasComeToRest({ level, columns }: LevelWave, target: number): boolean {
  return (
    shapedLevel(level) <= 0.003 &&
    target <= SILENCE &&
    level <= SILENCE + 0.003 &&
    columns.every(({ echo }) => Math.abs(echo) < 0.05)
  )
}
