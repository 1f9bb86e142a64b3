import {
  hasComeToRest,
  type LevelWave,
  nextWave,
  RESTING_WAVE,
  SILENCE,
  shapedLevel,
} from '../widgets/hud/level-wave'

/** Moves the dots of a `HudWave` by hand: drawing the page again for every frame would cost far more. */
export class LevelMeter {
  readonly #wave: HTMLElement
  readonly #reducedMotion = matchMedia('(prefers-reduced-motion: reduce)')
  #state = RESTING_WAVE
  #target = 0
  #isMoving = false
  #frame = 0
  #lastFrameAt = 0

  constructor(wave: HTMLElement) {
    this.#wave = wave
  }

  show(level: number): void {
    this.#target = level
    this.#wave.dataset.level = level.toFixed(2)
    if (level <= SILENCE || this.#isMoving || document.hidden) return
    this.#isMoving = true
    this.#wave.dataset.active = 'true'
    this.#lastFrameAt = performance.now()
    this.#requestFrame()
  }

  /** All dots are back in the middle. */
  stop(): void {
    cancelAnimationFrame(this.#frame)
    this.#isMoving = false
    this.#state = RESTING_WAVE
    this.#wave.dataset.active = 'false'
    for (const dot of this.#dots()) dot.removeAttribute('style')
  }

  #requestFrame(): void {
    this.#frame = requestAnimationFrame(now => this.#draw(now))
  }

  #draw(now: number): void {
    this.#state = nextWave(this.#state, this.#target, now - this.#lastFrameAt, this.#reducedMotion.matches)
    this.#lastFrameAt = now
    if (document.hidden || hasComeToRest(this.#state, this.#target)) this.stop()
    else {
      this.#place(this.#state)
      this.#requestFrame()
    }
  }

  #place({ level, columns }: LevelWave): void {
    const gain = shapedLevel(level)
    const glow = (gain - 0.1) * 0.36
    const shadow =
      glow > 0.005 ? `0 0 ${(3 + 5 * gain).toFixed(1)}px rgb(255 255 255 / ${glow.toFixed(3)})` : ''
    const dots = this.#dots()
    columns.forEach(({ lead, echo }, index) => {
      const distance = Math.abs(lead - echo)
      const echoOpacity = gain > 0.01 ? Math.min(0.42, (distance / 10) * 0.52 * gain) : 0
      place(dots[2 * index]!, lead, 1 + 0.12 * gain, 0.38 + 0.62 * gain)
      dots[2 * index]!.style.boxShadow = shadow
      place(dots[2 * index + 1]!, echo, 0.88, echoOpacity)
    })
  }

  /** The leading dot of each column, followed by its echo. */
  #dots() {
    return this.#wave.getElementsByTagName('i')
  }
}

function place({ style }: HTMLElement, offset: number, scale: number, opacity: number): void {
  style.transform = `translateY(${offset.toFixed(2)}px) scale(${scale.toFixed(3)})`
  style.opacity = opacity.toFixed(3)
}
