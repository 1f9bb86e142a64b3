import { behindSentence } from './behind-sentence'
import { withoutStammer } from './stammer'
import { SAMPLE_RATE, understand } from './understand'

/** The detector of voices takes sound in pieces of this size. */
export const WINDOW = 512

const windowsIn = (seconds: number) => Math.round((seconds * SAMPLE_RATE) / WINDOW)

/** A voice is noticed only after a moment: its first sounds lie before that. Behind a longer silence short words get lost. */
const LEAD = windowsIn(0.4)
/** In less than this the model hears words that nobody said. */
const SHORTEST_PARTIAL = windowsIn(1)
/** Up to here it may say its last words again. */
const STAMMERING = windowsIn(4)
/** Who looks for a word is silent for a second, and the model can't tell half a sentence from a whole one. */
const PAUSE = windowsIn(1.5)
/** The model reads a long sentence better than its parts, but slowly: from here on a shorter pause does. */
const LONG = windowsIn(6)
const PAUSE_OF_LONG = windowsIn(0.35)
/** Nobody has to make a pause: here the quietest moment of the last seconds ends the piece. */
const LONGEST = windowsIn(15)
const SEARCHED_FOR_CUT = windowsIn(5)
const BETWEEN_PARTIALS_MS = 300

export type ListenerParts = {
  /** Whether somebody is speaking now. */
  hasVoice(window: Float32Array): boolean
  /** What the model understands. Takes long. */
  read(sound: Float32Array): string
  partial(text: string): void
  /** The next sentence or, of a long one, the next piece. */
  final(text: string): void
}

type Piece = { sound: Float32Array[]; breaksOff: boolean }

/**
 * Cuts what one speaker says into sentences and has them read. `hear` only takes the sound in; the slow reading is done
 * by `work`, a little at a time, so that several speakers can take turns.
 */
export class SentenceListener {
  private rest = new Float32Array(0)
  /** All that follows the last sentence. */
  private sound: Float32Array[] = []
  /** Behind the last window with a voice; 0 until somebody speaks. */
  private voiceEnd = 0
  /** How many windows have passed since then. */
  private silence = 0
  /** Where a voice ended before a pause. What follows tells whether a sentence ended there too. */
  private readonly pauses = new Set<number>()
  /** What the model understood of the sound, by where it ended. */
  private readonly readings = new Map<number, string>()
  private nextPartialAt = 0
  private readonly ended: (Piece & { text: string | null })[] = []

  constructor(private readonly parts: ListenerParts) {}

  hear(pcm: Int16Array): void {
    const sound = new Float32Array(this.rest.length + pcm.length)
    sound.set(this.rest)
    pcm.forEach((sample, index) => {
      sound[this.rest.length + index] = sample / 32_768
    })
    let start = 0
    for (; start + WINDOW <= sound.length; start += WINDOW) this.take(sound.slice(start, start + WINDOW))
    this.rest = sound.slice(start)
  }

  /** No more sound will come. */
  finish(): void {
    // Completes the last window.
    this.hear(new Int16Array(WINDOW - this.rest.length))
    if (this.voiceEnd > 0) this.endPiece(this.voiceEnd)
  }

  /** Pieces that have ended and are still to be read. */
  get hasEnded(): boolean {
    return this.ended.length > 0
  }

  get hasWork(): boolean {
    return this.hasEnded || this.isPartialDue
  }

  /** Reads the oldest piece that has ended, or else what is there of the next. */
  work(): void {
    const piece = this.ended.shift()
    if (piece) this.parts.final(asSentence(piece.text ?? this.read(piece)))
    else if (this.isPartialDue) this.readPartial()
  }

  private get isPartialDue(): boolean {
    if (this.voiceEnd === 0 || this.readings.has(this.voiceEnd)) return false
    // These may have been the last words: when their speaker ends the dictation, the text is there.
    if (this.voiceEnd < this.sound.length) return true
    return this.voiceEnd >= LEAD + SHORTEST_PARTIAL && performance.now() >= this.nextPartialAt
  }

  private readPartial(): void {
    const start = performance.now()
    const read = this.read(this.pieceUntil(this.voiceEnd))
    const end = performance.now()
    this.nextPartialAt = end + Math.max(BETWEEN_PARTIALS_MS, end - start)
    const text = this.takeSentence(read)
    this.readings.set(this.voiceEnd, text)
    const shown = this.voiceEnd < STAMMERING ? withoutStammer(text, 1) : text
    // The sentence goes on.
    this.parts.partial(shown.replace(/[,.，。]$/, ''))
  }

  /** Ends the sentence that the text shows to be over. Gives what follows it. */
  private takeSentence(text: string): string {
    for (const pause of [...this.pauses].reverse()) {
      const sentence = this.readings.get(pause)
      const next = sentence && behindSentence(sentence, text)
      if (!next) continue
      this.parts.final(sentence)
      this.continueFrom(pause)
      return next
    }
    return text
  }

  private take(window: Float32Array): void {
    this.sound.push(window)
    const { length } = this.sound
    if (this.parts.hasVoice(window)) {
      this.voiceEnd = length
      this.silence = 0
      if (length >= LONGEST) this.endPiece([...this.pauses].at(-1) ?? this.quietestMoment())
    } else if (this.voiceEnd === 0) {
      if (length > LEAD) this.sound.shift()
    } else {
      if (++this.silence >= (this.voiceEnd > LONG ? PAUSE_OF_LONG : PAUSE)) this.pauses.add(this.voiceEnd)
      if (length - this.voiceEnd > LEAD) this.sound.splice(this.voiceEnd, 1)
    }
  }

  private endPiece(end: number): void {
    this.ended.push({ ...this.pieceUntil(end), text: this.readings.get(end) ?? null })
    this.continueFrom(end)
  }

  private continueFrom(end: number): void {
    this.sound = this.sound.slice(end)
    this.voiceEnd -= end
    this.pauses.clear()
    this.readings.clear()
  }

  private pieceUntil(end: number): Piece {
    const endsInSilence = this.pauses.has(end) || (end === this.voiceEnd && end < this.sound.length)
    return { sound: this.sound.slice(0, end), breaksOff: !endsInSilence }
  }

  private read({ sound: windows, breaksOff }: Piece): string {
    const sound = new Float32Array(windows.length * WINDOW)
    windows.forEach((window, index) => {
      sound.set(window, index * WINDOW)
    })
    return understand(this.parts.read, sound, breaksOff)
  }

  private quietestMoment(): number {
    const loudness = this.sound.map(window => window.reduce((sum, sample) => sum + sample * sample, 0))
    let quietest = this.sound.length - 1
    let least = Number.POSITIVE_INFINITY
    for (let at = this.sound.length - SEARCHED_FOR_CUT; at < this.sound.length - 1; at++) {
      const around = loudness[at - 1]! + loudness[at]! + loudness[at + 1]!
      if (around >= least) continue
      least = around
      quietest = at
    }
    return quietest
  }
}

/** What its speaker wanted to add is in the next one. */
const asSentence = (text: string) => text.replace(/,$/, '.').replace(/[，、]$/, '。')
