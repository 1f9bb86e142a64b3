/** 100 ms at 16 kHz. */
const BLOCK = 1600
/** Speech is held back this long, until it is sure to be neither noise nor tones. */
const HELD_BLOCKS = 8
/** What follows a loud block belongs to the same word. */
const TAIL_BLOCKS = 5
const REMEMBERED_BLOCKS = 50
/** Speech rises and falls by more than this; the noise of a fan or a street does not. */
const SPEECH_OVER_NOISE = 2.5
const QUIETEST_SPEECH = 100

type Block = { sound: Int16Array; loudness: number; isLoud: boolean }

/** Lets speech through and turns everything else into silence, so that a recogniser hears no words in noise. */
export class SpeechGate {
  private rest = new Int16Array(0)
  private held: Block[] = []
  private loudnesses: number[] = []
  private tail = 0

  /** The sound that is ready, a little later than it was heard. */
  pass(pcm: Int16Array): Int16Array[] {
    const sound = new Int16Array(this.rest.length + pcm.length)
    sound.set(this.rest)
    sound.set(pcm, this.rest.length)
    let start = 0
    for (; start + BLOCK <= sound.length; start += BLOCK) this.hold(sound.slice(start, start + BLOCK))
    this.rest = sound.slice(start)

    const ready: Int16Array[] = []
    while (this.held.length > HELD_BLOCKS) ready.push(this.release())
    return ready
  }

  /** Everything that is still held, when no more sound will come. */
  flush(): Int16Array[] {
    const ready: Int16Array[] = []
    while (this.held.length > 0) ready.push(this.release())
    return ready
  }

  /** What is held has turned out to be no speech. */
  silence(): void {
    for (const block of this.held) {
      block.sound.fill(0)
      block.isLoud = false
    }
    this.rest.fill(0)
    this.tail = 0
  }

  private hold(sound: Int16Array): void {
    const loudness = Math.sqrt(sound.reduce((sum, sample) => sum + sample * sample, 0) / sound.length)
    if (loudness > 1) this.loudnesses = [...this.loudnesses, loudness].slice(-REMEMBERED_BLOCKS)
    const noise = Math.min(...this.loudnesses)
    this.held.push({
      sound,
      loudness,
      isLoud: loudness > Math.max(QUIETEST_SPEECH, noise * SPEECH_OVER_NOISE),
    })
  }

  private release(): Int16Array {
    const isSpeechNear = this.tail > 0 || this.held.some(({ isLoud }) => isLoud)
    const { sound, isLoud } = this.held.shift()!
    this.tail = isLoud ? TAIL_BLOCKS : Math.max(0, this.tail - 1)
    return isSpeechNear ? sound : new Int16Array(BLOCK)
  }
}
