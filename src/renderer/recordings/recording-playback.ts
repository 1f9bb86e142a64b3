import { createReducerStore, type ReducerStore } from '../base/useReducerStore'
import {
  type HistoryPlayerAction,
  type HistoryPlayerState,
  historyPlayerReducer,
  STOPPED_PLAYER,
} from './player-state'

/** Speech is recorded with room above it. */
const GAIN = 1.2

interface Sound {
  element: HTMLAudioElement
  /** Ends with the sound: what its element says later counts for nothing. */
  ending: AbortController
  /** Where to begin, as a part of the whole, once its length is known. */
  pendingSeek: number | null
}

/** Plays one recording, a little louder than it was recorded. */
export class RecordingPlayback {
  readonly store: ReducerStore<HistoryPlayerState, HistoryPlayerAction>
  readonly #sessionId: string
  readonly #address: string
  #context: AudioContext | null = null
  #sound: Sound | null = null
  #probe: Sound | null = null

  constructor(sessionId: string, scheme: 'nuv-recording' | 'nuv-note-recording') {
    this.#sessionId = sessionId
    this.#address = `${scheme}://${sessionId}.ogg`
    this.store = createReducerStore(STOPPED_PLAYER, historyPlayerReducer)
  }

  /** Learns how long it is. */
  open(): void {
    this.store.send({ type: 'reset' })
    const probe = this.#load('metadata')
    this.#probe = probe
    this.#hear(probe, 'loadedmetadata', () => {
      this.#takeDuration(probe, 'probe.duration')
      release(probe)
    })
  }

  close(): void {
    if (this.#probe) release(this.#probe)
    this.stop()
    void this.#context?.close()
    this.#context = null
  }

  toggle(): void {
    if (this.#sound) this.stop()
    else this.#play(null)
  }

  /** Takes a part of the whole. A recording that rests begins there. */
  seek(fraction: number): void {
    const { duration } = this.store.read()
    if (!this.#sound) {
      if (duration > 0) this.#play(fraction)
      return
    }
    if (this.#sound.element.readyState < HTMLMediaElement.HAVE_METADATA) this.#sound.pendingSeek = fraction
    else this.#sound.element.currentTime = fraction * this.#sound.element.duration
    this.store.send({ type: 'play.time', currentTime: fraction * duration })
  }

  stop(resetTime = false): void {
    if (!this.#sound) return
    release(this.#sound)
    this.#sound = null
    this.store.send({ type: 'play.stop', resetTime })
  }

  #play(pendingSeek: number | null): void {
    const sound = this.#load('auto', pendingSeek)
    const { element } = sound
    this.#sound = sound
    this.#route(sound)
    this.store.send({ type: 'play.start', sessionId: this.#sessionId })
    this.store.send({ type: 'play.time', currentTime: (pendingSeek ?? 0) * this.store.read().duration })

    const begin = () => element.play().catch(() => !sound.ending.signal.aborted && this.stop())
    this.#hear(sound, 'loadedmetadata', () => {
      this.#takeDuration(sound, 'play.duration')
      if (sound.pendingSeek === null) return
      element.currentTime = sound.pendingSeek * element.duration
      sound.pendingSeek = null
      // Before it was there, the beginning would have been heard.
      if (pendingSeek !== null) void begin()
    })
    this.#hear(sound, 'timeupdate', () => {
      if (sound.pendingSeek === null) this.store.send({ type: 'play.time', currentTime: element.currentTime })
    })
    this.#hear(sound, 'ended', () => this.stop(true))
    this.#hear(sound, 'error', () => this.stop())
    if (pendingSeek === null) void begin()
  }

  #load(preload: 'metadata' | 'auto', pendingSeek: number | null = null): Sound {
    const element = new Audio()
    element.preload = preload
    element.src = this.#address
    return { element, ending: new AbortController(), pendingSeek }
  }

  #hear({ element, ending }: Sound, event: keyof HTMLMediaElementEventMap, listener: () => void): void {
    element.addEventListener(event, listener, { signal: ending.signal })
  }

  #takeDuration({ element: { duration } }: Sound, type: 'probe.duration' | 'play.duration'): void {
    if (Number.isFinite(duration) && duration > 0) this.store.send({ type, duration })
  }

  #route({ element, ending }: Sound): void {
    this.#context ??= new AudioContext()
    if (this.#context.state === 'suspended') void this.#context.resume()
    const source = this.#context.createMediaElementSource(element)
    const gain = this.#context.createGain()
    gain.gain.value = GAIN
    source.connect(gain).connect(this.#context.destination)
    ending.signal.addEventListener('abort', () => {
      source.disconnect()
      gain.disconnect()
    })
  }
}

function release({ element, ending }: Sound): void {
  ending.abort()
  element.pause()
  element.removeAttribute('src')
  element.load()
}
