import { BYTES_PER_SAMPLE, SAMPLE_RATE } from '../capture/wav'
import { RuntimeFailure } from '../failure'

/** A watch wakes up slowly. */
const FIRST_SOUND_MS = 8_000
/** Later on sound comes many times a second. */
const LONGEST_GAP_MS = 5_000
/** What a dictation may miss before it begins: half a minute. */
const MOST_KEPT_BYTES = 30 * SAMPLE_RATE * BYTES_PER_SAMPLE

/** One recording on a device. Its sound is kept until a dictation takes it. */
export class PhoneCapture {
  readonly id: string
  /** The dictation that takes its sound. */
  sessionId: string | undefined
  /** The desktop has closed the microphone: only what is still on its way will come. */
  isReleased = false
  /** Settles when the device records, and fails when it won't. */
  readonly begun: Promise<void>
  /** Settles when no more sound will come. */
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

  /** `giveUp` is called when there is no sound for too long, or nobody who wants it. */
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
    // Nobody may be waiting for it.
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

  /** All of it, from its first sound on. */
  deliverTo(hear: (pcm: Buffer) => void): void {
    this.#hear = hear
    for (const pcm of this.#kept.splice(0)) hear(pcm)
  }

  /** The code says why, in case it has not even begun. */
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

/** The main process looks for the code in the text. */
export function phoneFailure(code: string): RuntimeFailure {
  return new RuntimeFailure(code, `The phone does not record: ${code}`, {
    category: 'connection',
    status: 409,
  })
}
