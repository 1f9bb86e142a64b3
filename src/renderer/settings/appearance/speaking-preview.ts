import { moveColumns, stepOf, type WaveColumn } from '../../widgets/hud/level-wave'
import { moveDots, poseDots } from '../../widgets/hud/wave-dots'
import { isWindowIdle, subscribeWindowActivity } from '../../widgets/window-activity'

/** Positions of the five dots in a preview that doesn't move. */
const POSE = [-5.4, 6.2, -7.8, 5.2, -3.6]
const REACH = 10.6

export interface SpeakingWave {
  seconds: number
  level: number
  columns: WaveColumn[]
}

export const INITIAL_WAVE: SpeakingWave = {
  seconds: 0.85,
  level: 0,
  columns: POSE.map(() => ({ lead: 0, echo: 0 })),
}

/** The dots of the level meter `elapsedMs` later, as if the user kept speaking. */
export function nextSpeakingWave(
  { seconds: before, columns }: SpeakingWave,
  elapsedMs: number,
): SpeakingWave {
  const step = stepOf(elapsedMs)
  const seconds = before + step / 1000
  const loudness =
    0.68 +
    0.2 * Math.sin(2.6 * seconds) +
    0.12 * Math.sin(5.9 * seconds + 1.15) +
    0.06 * Math.cos(9.7 * seconds)
  const level = Math.min(0.98, Math.max(0.38, loudness))
  return { seconds, level, columns: moveColumns(columns, seconds, level * REACH, step) }
}

/** Moves the dots of all previews alike while the user works in this window. Returns the stop function. */
export function previewSpeaking(waves: HTMLElement[]): () => void {
  for (const wave of waves) poseDots(wave, POSE)
  if (matchMedia('(prefers-reduced-motion: reduce)').matches) return () => {}

  let state = INITIAL_WAVE
  let frame = 0
  let lastFrameAt = 0
  const draw = (now: number) => {
    state = nextSpeakingWave(state, now - lastFrameAt)
    lastFrameAt = now
    for (const wave of waves) moveDots(wave, state.columns, state.level)
    frame = requestAnimationFrame(draw)
  }
  const follow = () => {
    cancelAnimationFrame(frame)
    if (isWindowIdle()) return
    lastFrameAt = performance.now()
    frame = requestAnimationFrame(draw)
  }
  const unsubscribe = subscribeWindowActivity(follow)
  follow()
  return () => {
    cancelAnimationFrame(frame)
    unsubscribe()
  }
}
