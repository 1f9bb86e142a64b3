import { hasComeToRest, nextWave, RESTING_WAVE, SILENCE, shapedLevel } from '../widgets/hud/level-wave'
import { moveDots, releaseDots } from '../widgets/hud/wave-dots'

/** Animates the dots of a `HudWave` according to the sound level. */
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

  stop(): void {
    cancelAnimationFrame(this.#frame)
    this.#isMoving = false
    this.#state = RESTING_WAVE
    this.#wave.dataset.active = 'false'
    releaseDots(this.#wave)
  }

  #requestFrame(): void {
    this.#frame = requestAnimationFrame(now => this.#draw(now))
  }

  #draw(now: number): void {
    this.#state = nextWave(this.#state, this.#target, now - this.#lastFrameAt, this.#reducedMotion.matches)
    this.#lastFrameAt = now
    if (document.hidden || hasComeToRest(this.#state, this.#target)) this.stop()
    else {
      moveDots(this.#wave, this.#state.columns, shapedLevel(this.#state.level))
      this.#requestFrame()
    }
  }
}
