// Moves the dots of a `HudWave` directly in the DOM: React would take far more time to render each frame.
import type { WaveColumn } from './level-wave'

/** Moves the dots to the positions in `columns`. A higher `gain` (0 to 1) makes them larger and brighter. */
export function moveDots(wave: HTMLElement, columns: WaveColumn[], gain: number): void {
  const glow = (gain - 0.1) * 0.36
  const shadow = glow > 0.005 ? glowOf(3 + 5 * gain, glow) : ''
  const dots = dotsOf(wave)
  columns.forEach(({ lead, echo }, index) => {
    const distance = Math.abs(lead - echo)
    const echoOpacity = gain > 0.01 ? Math.min(0.42, (distance / 10) * 0.52 * gain) : 0
    place(dots[2 * index]!, lead, 1 + 0.12 * gain, 0.38 + 0.62 * gain)
    dots[2 * index]!.style.boxShadow = shadow
    place(dots[2 * index + 1]!, echo, 0.88, echoOpacity)
  })
}

/** Places the dots for a still picture, as if the user were speaking. */
export function poseDots(wave: HTMLElement, offsets: number[]): void {
  const dots = dotsOf(wave)
  offsets.forEach((offset, index) => {
    place(dots[2 * index]!, offset, 1.08, 0.94)
    dots[2 * index]!.style.boxShadow = glowOf(6.5, 0.24)
    place(dots[2 * index + 1]!, 0.56 * offset, 0.88, 0.24)
  })
}

/** Moves all dots back to the middle. */
export function releaseDots(wave: HTMLElement): void {
  for (const dot of dotsOf(wave)) dot.removeAttribute('style')
}

/** All dots, column by column: the leading dot, then the one that follows it. */
const dotsOf = (wave: HTMLElement) => wave.getElementsByTagName('i')

const glowOf = (blur: number, opacity: number) =>
  `0 0 ${blur.toFixed(1)}px rgb(255 255 255 / ${opacity.toFixed(3)})`

function place({ style }: HTMLElement, offset: number, scale: number, opacity: number): void {
  style.transform = `translateY(${offset.toFixed(2)}px) scale(${scale.toFixed(3)})`
  style.opacity = opacity.toFixed(3)
}
