/*
 * Plays a recording through an audio element and a gain node, and reports the progress to a store
 * that the player reads. `open` loads a separate element just to learn the length; each start of
 * playback then creates a new element, which is released when it stops. A release aborts the
 * signal that the listeners and audio nodes of that element depend on, so a released sound can't
 * change the store any more. `close` ends everything, and `open` may follow it again.
 */
import { createReducerStore, type ReducerStore } from '../base/useReducerStore'
import {
  type HistoryPlayerAction,
  type HistoryPlayerState,
  historyPlayerReducer,
  STOPPED_PLAYER,
} from './player-state'

/** Amplifies the sound a little: speech is recorded with headroom. */
const GAIN = 1.2

interface Sound {
  element: HTMLAudioElement
  /** Aborted when the sound is released: removes its listeners and disconnects its audio nodes. */
  ending: AbortController
  /** Where to continue once the length is known, as a fraction of it. */
  pendingSeek?: number
}

/** Plays one recording, a little louder than it was recorded. */
export class RecordingPlayback {
  readonly store: ReducerStore<HistoryPlayerState, HistoryPlayerAction>
  readonly #sessionId: string
  readonly #address: string
  /**
   * Created at the first playback and shared by later ones until `close`.
   */
  #context: AudioContext | null = null
  /**
   * Set from the start of playback until it stops; `toggle`, `seek` and `stop` decide by it.
   */
  #sound: Sound | null = null
  #probe: Sound | null = null

  constructor(sessionId: string, scheme: 'nuv-recording' | 'nuv-note-recording') {
    this.#sessionId = sessionId
    this.#address = `${scheme}://${sessionId}.ogg`
    this.store = createReducerStore(STOPPED_PLAYER, historyPlayerReducer)
  }

  /** Loads the metadata of the recording to learn its length. */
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
    // The probe may have been released already; doing it twice does no harm.
    if (this.#probe) release(this.#probe)
    this.stop()
    void this.#context?.close()
    this.#context = null
  }

  toggle(): void {
    if (this.#sound) this.stop()
    else this.#play()
  }

  /** Jumps to a fraction of the length. A stopped recording starts playing there. */
  seek(fraction: number): void {
    const { duration } = this.store.read()
    // Half of a 60 s recording is 30 s. While the length is unknown this is 0, so the fraction
    // itself is kept and applied when the metadata arrives.
    const currentTime = fraction * duration
    if (!this.#sound) {
      if (duration > 0) this.#play(currentTime)
      return
    }
    if (duration > 0) this.#sound.element.currentTime = currentTime
    else this.#sound.pendingSeek = fraction
    // Moves the position at once, without waiting for the next `timeupdate`.
    this.store.send({ type: 'play.time', currentTime })
  }

  stop(resetTime = false): void {
    // Without a sound nothing is sent, so `close` and `#fail` can call this at any time.
    if (!this.#sound) return
    release(this.#sound)
    this.#sound = null
    this.store.send({ type: 'play.stop', resetTime })
  }

  #play(from = 0): void {
    const sound = this.#load('auto')
    const { element } = sound
    this.#sound = sound
    this.#route(sound)
    this.store.send({ type: 'play.start', sessionId: this.#sessionId })
    this.store.send({ type: 'play.time', currentTime: from })
    this.#hear(sound, 'loadedmetadata', () => {
      this.#takeDuration(sound, 'play.duration')
      if (sound.pendingSeek !== undefined) this.seek(sound.pendingSeek)
    })
    this.#hear(sound, 'timeupdate', () =>
      this.store.send({ type: 'play.time', currentTime: element.currentTime }),
    )
    this.#hear(sound, 'ended', () => this.stop(true))
    this.#hear(sound, 'error', () => this.#fail())
    // Before the metadata is loaded, the element takes this as the position to start from.
    element.currentTime = from
    // Releasing a sound that is still starting also rejects this promise. The aborted signal tells
    // that apart from a real failure, and keeps a failure already reported by `error` from being
    // handled twice.
    element.play().catch(() => sound.ending.signal.aborted || this.#fail())
  }

  #fail(): void {
    // Stops first, so the sound is released and the next `toggle` tries again.
    this.stop()
    this.store.send({ type: 'play.fail' })
  }

  #load(preload: 'metadata' | 'auto'): Sound {
    const element = new Audio()
    element.preload = preload
    element.src = this.#address
    return { element, ending: new AbortController() }
  }

  #hear({ element, ending }: Sound, event: keyof HTMLMediaElementEventMap, listener: () => void): void {
    element.addEventListener(event, listener, { signal: ending.signal })
  }

  #takeDuration({ element: { duration } }: Sound, type: 'probe.duration' | 'play.duration'): void {
    // An element can report `NaN` or `Infinity` as its length; the store then keeps the value it
    // has.
    if (Number.isFinite(duration) && duration > 0) this.store.send({ type, duration })
  }

  #route({ element, ending }: Sound): void {
    this.#context ??= new AudioContext()
    // Browsers may suspend a context until the user interacts with the page.
    if (this.#context.state === 'suspended') void this.#context.resume()
    // From here on the element is heard only through the graph, so the chain must reach the
    // destination.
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
  // Aborts first, so the following steps reach no listener. Removing the address and loading again
  // makes the element let go of the file.
  ending.abort()
  element.pause()
  element.removeAttribute('src')
  element.load()
}
