import { BYTES_PER_SAMPLE, SAMPLE_RATE } from '../capture/wav'
import { RuntimeFailure } from '../failure'

/**
 * A recording that the desktop has requested is given up when its first sound takes longer. A watch wakes up
 * slowly.
 */
const FIRST_SOUND_MS = 8_000
/** A recording is given up after this time without sound, which normally arrives many times a second. */
const LONGEST_GAP_MS = 5_000
/** Sound kept until a dictation takes it: half a minute. With more, the recording is given up. */
const MOST_KEPT_BYTES = 30 * SAMPLE_RATE * BYTES_PER_SAMPLE

/** One recording on a phone or watch. Its sound is kept until a dictation takes it. */
export class PhoneCapture {
  readonly id: string
  /** The session id of the dictation that takes the sound; undefined until there is one. */
  sessionId: string | undefined
  /** Whether the desktop has closed the microphone. Only sound that was on its way still arrives then. */
  isReleased = false
  /** Resolves when the device records; rejects when it won't. */
  readonly begun: Promise<void>
  /** Settles when no more sound will arrive. */
  readonly ended: Promise<void>
  readonly #giveUp: () => void
  #patience: NodeJS.Timeout
  #hasBegun = false
  #isOver = false
  #kept: Buffer[] = []
  #keptBytes = 0
  #hear: ((pcm: Buffer) => void) | null = null
  #tellBegun!: () => void
  #tellFailure!: (failure: RuntimeFailure) => void
  #tellEnd!: () => void

  /** `giveUp` is called when no sound arrives for too long, or when no dictation takes it. */
  constructor(id: string, giveUp: () => void) {
    this.id = id
    this.#giveUp = giveUp
    this.#patience = setTimeout(giveUp, FIRST_SOUND_MS)
    this.begun = new Promise((resolve, reject) => {
      this.#tellBegun = resolve
      this.#tellFailure = reject
    })
    this.ended = new Promise(resolve => {
      this.#tellEnd = resolve
    })
    // Prevents an unhandled rejection when the recording fails and no dictation is waiting for it.
    this.begun.catch(() => {})
  }

  get hasBegun(): boolean {
    return this.#hasBegun
  }

  get isOver(): boolean {
    return this.#isOver
  }

  begin(): void {
    if (this.#hasBegun) return
    this.#hasBegun = true
    clearTimeout(this.#patience)
    this.#patience = setTimeout(this.#giveUp, LONGEST_GAP_MS)
    this.#tellBegun()
  }

  take(pcm: Buffer): void {
    if (this.#isOver || pcm.length % BYTES_PER_SAMPLE !== 0) return
    this.begin()
    this.#patience.refresh()
    if (this.#hear) this.#hear(pcm)
    else this.#keep(pcm)
  }

  /** Delivers all sound of the recording, beginning with what was kept until now. */
  deliverTo(hear: (pcm: Buffer) => void): void {
    this.#hear = hear
    for (const pcm of this.#kept.splice(0)) hear(pcm)
  }

  /** Ends the recording. A dictation that is still waiting for it to begin fails with the error `code`. */
  end(code: string): void {
    this.#isOver = true
    clearTimeout(this.#patience)
    this.#tellFailure(phoneFailure(code))
    this.#tellEnd()
  }

  #keep(pcm: Buffer): void {
    this.#kept.push(pcm)
    this.#keptBytes += pcm.length
    if (this.#keptBytes > MOST_KEPT_BYTES) this.#giveUp()
  }
}

/** The error's message contains the error code, because the main process searches the message for it. */
export function phoneFailure(code: string): RuntimeFailure {
  return new RuntimeFailure(code, `The phone does not record: ${code}`, {
    category: 'connection',
    status: 409,
  })
}
