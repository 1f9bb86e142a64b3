import { blankBetween } from '../blank-between'
import { linkSentences } from './link-sentences'
import { withoutStammer } from './stammer'
import { understand } from './understand'
import { WINDOW, windowsIn } from './windows'

/** A voice is noticed only after a moment: its first sounds lie before that. Behind a longer silence short words get lost. */
const LEAD = windowsIn(0.4)
/** In less than this the model hears words that nobody said. */
const SHORTEST_PARTIAL = windowsIn(1)
/** Up to here it may say its last words again. */
const STAMMERING = windowsIn(4)
/** Who looks for a word is silent for a second, and the model reads a sentence best in one piece. */
const PAUSE = windowsIn(1.5)
/** The model reads a long sentence better than its parts, but slowly: from here on a shorter pause does. */
const LONG = windowsIn(6)
const PAUSE_OF_LONG = windowsIn(0.35)
/** Nobody has to make a pause: here the quietest moment of the last seconds ends the piece. */
const LONGEST = windowsIn(15)
const SEARCHED_FOR_CUT = windowsIn(5)
const BETWEEN_PARTIALS_MS = 300
/** So much before and behind a cut tells whether a sentence goes on there. */
const BEFORE_CUT = windowsIn(4)
const BEHIND_CUT = windowsIn(1.5)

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

type Sentence = {
  text: string
  sound: Float32Array[]
  /** Its end and the beginning of the next, read in one piece. */
  withNext: string | null
}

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
  private reading = { text: '', voiceEnd: 0 }
  private nextPartialAt = 0
  private readonly ended: (Piece & { text: string | null })[] = []
  /** Kept until what follows tells whether it goes on. */
  private last: Sentence | null = null
  private isFinished = false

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
    this.endSentence(this.sound.length)
    this.isFinished = true
  }

  /** There are sentences that nothing more can be added to. */
  get hasEnded(): boolean {
    return this.ended.length > 0 || (this.isFinished && this.last !== null)
  }

  get hasWork(): boolean {
    return this.hasEnded || this.isCutDue || this.isPartialDue
  }

  /** Reads the oldest sentence that has ended, or else what is there of the next. */
  work(): void {
    const piece = this.ended.shift()
    if (piece) this.addSentence(piece.text ?? this.read(piece), piece.sound)
    else if (this.hasEnded) this.tellLast()
    else if (this.isCutDue) this.readAcrossCut(this.sound)
    else if (this.isPartialDue) this.readPartial()
  }

  private get isCutDue(): boolean {
    const isEnough = this.voiceEnd >= BEHIND_CUT || (this.voiceEnd > 0 && this.voiceEnd < this.sound.length)
    return isEnough && this.last?.withNext === null
  }

  private get isPartialDue(): boolean {
    if (this.voiceEnd === this.reading.voiceEnd) return false
    // These may have been the last words: when their speaker ends the dictation, the text is there.
    if (this.voiceEnd < this.sound.length) return true
    return this.voiceEnd >= LEAD + SHORTEST_PARTIAL && performance.now() >= this.nextPartialAt
  }

  private readPartial(): void {
    const { voiceEnd } = this
    const start = performance.now()
    const text = this.read(this.pieceUntil(voiceEnd))
    const end = performance.now()
    this.nextPartialAt = end + Math.max(BETWEEN_PARTIALS_MS, end - start)
    this.reading = { text, voiceEnd }
    const shown = voiceEnd < STAMMERING ? withoutStammer(text, 1) : text
    const [before, next] = this.linkToLast(shown)
    // The sentence goes on.
    this.parts.partial(before + blankBetween(before, next) + next.replace(/[,.，。]$/, ''))
  }

  private addSentence(text: string, sound: Float32Array[]): void {
    if (!text) {
      // Who thinks may clear their throat.
      if (this.last) this.last.withNext = null
      return
    }
    // Whoever waits for a long text has it sooner without.
    if (!this.isFinished || sound.length <= LEAD + BEHIND_CUT) this.readAcrossCut(sound)
    const [before, next] = this.linkToLast(text)
    if (before) this.parts.final(before)
    this.last = { text: asSentence(next), sound, withNext: null }
    this.parts.partial(this.last.text)
  }

  private tellLast(): void {
    this.parts.final(this.last!.text)
    this.last = null
  }

  private readAcrossCut(next: Float32Array[]): void {
    if (this.last?.withNext !== null) return
    const sound = [...this.last.sound.slice(-BEFORE_CUT), ...next.slice(0, BEHIND_CUT)]
    this.last.withNext = this.read({ sound, breaksOff: true })
  }

  private linkToLast(text: string): [string, string] {
    return this.last ? linkSentences(this.last.text, text, this.last.withNext ?? '') : ['', text]
  }

  private take(window: Float32Array): void {
    this.sound.push(window)
    const { length } = this.sound
    if (this.parts.hasVoice(window)) {
      this.voiceEnd = length
      this.silence = 0
      if (length >= LONGEST) this.endSentence(this.quietestMoment())
    } else if (this.voiceEnd === 0) {
      if (length > LEAD) this.sound.shift()
    } else if (++this.silence >= (this.voiceEnd > LONG ? PAUSE_OF_LONG : PAUSE)) {
      this.endSentence(this.voiceEnd)
    } else if (length - this.voiceEnd > LEAD) this.sound.splice(this.voiceEnd, 1)
  }

  private endSentence(end: number): void {
    const { voiceEnd, reading } = this
    const isSpeaking = end < voiceEnd
    if (voiceEnd > 0) {
      const isRead = !isSpeaking && reading.voiceEnd === voiceEnd
      const piece = this.pieceUntil(Math.min(end, voiceEnd))
      this.ended.push({ ...piece, text: isRead ? reading.text : null })
    }
    // The next voice may have begun already without being noticed.
    this.sound = this.sound.slice(isSpeaking ? end : Math.max(end, this.sound.length - LEAD))
    this.voiceEnd = isSpeaking ? this.sound.length : 0
    this.silence = 0
    this.reading = { text: '', voiceEnd: 0 }
  }

  private pieceUntil(end: number): Piece {
    const endsInSilence = end === this.voiceEnd && end < this.sound.length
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
