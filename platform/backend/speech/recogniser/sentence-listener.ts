import { blankBetween } from '../blank-between'
import { linkSentences } from './link-sentences'
import { readPlausibly } from './read-plausibly'
import { withoutRepeatedEnd } from './stammer'
import { WINDOW, windowsIn } from './windows'

/**
 * Length of the silence that is kept before a voice. The detector notices a voice a moment late, so its first
 * sounds are in there. After a longer silence, the speech model misses short words.
 */
const LEAD = windowsIn(0.4)
/**
 * While the user speaks, partial texts need this much speech: in less, the speech model hears words that
 * nobody said.
 */
const SHORTEST_PARTIAL = windowsIn(1)
/**
 * Words that are repeated at the end of an unfinished sentence are removed if it is shorter than this: the
 * speech model may have made them up.
 */
const STAMMERING = windowsIn(4)
/**
 * A silence of this length ends a sentence. It isn't shorter, because users are silent for a second while
 * they look for a word, and the speech model reads a sentence best in one piece.
 */
const PAUSE = windowsIn(1.5)
/**
 * From this length on, a shorter silence ends the sentence: the speech model reads a long sentence better in
 * one piece, but slowly.
 */
const LONG = windowsIn(6)
const PAUSE_OF_LONG = windowsIn(0.35)
/** Longest piece of speech without a pause. It is cut at the quietest moment of its last seconds. */
const LONGEST = windowsIn(15)
const SEARCHED_FOR_CUT = windowsIn(5)
const BETWEEN_PARTIALS_MS = 300
/**
 * Length of the sound before and after a cut that is read in one piece, to find out whether the sentence goes
 * on.
 */
const BEFORE_CUT = windowsIn(4)
const BEHIND_CUT = windowsIn(1.5)

export type ListenerParts = {
  /** Whether somebody is speaking in this piece of sound, which follows the last one. */
  hasVoice(window: Float32Array): boolean
  /** Returns the text that the speech model recognises. Takes long. */
  read(sound: Float32Array): string
  partial(text: string): void
  /** Called with the next complete sentence or, if it is long or has a pause, with its next piece. */
  final(text: string): void
}

type Piece = { sound: Float32Array[]; breaksOff: boolean }

type Sentence = {
  text: string
  sound: Float32Array[]
  /** What the speech model hears across the cut to the next sentence. `null` until it has read that. */
  withNext: string | null
}

/**
 * Cuts the speech of one dictation into sentences and has the speech model read them. `hear` only stores the
 * sound and finds the pauses. The slow reading happens in `work`, in small steps, so that several dictations
 * can take turns.
 */
export class SentenceListener {
  private rest = new Float32Array(0)
  /** The sound since the end of the last sentence. Longer silences in it are cut to `LEAD`. */
  private sound: Float32Array[] = []
  /** Position after the last window with a voice; 0 until somebody speaks. */
  private voiceEnd = 0
  /** Length of the current pause within the sentence, in windows. */
  private silence = 0
  private reading = { text: '', voiceEnd: 0 }
  private nextPartialAt = 0
  private readonly ended: (Piece & { text: string | null })[] = []
  /**
   * The last sentence. It is kept until the next words show whether it goes on, or until the dictation ends.
   */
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

  /** Ends the last sentence, since no more sound will come. */
  finish(): void {
    // Fill up the last window of sound with silence, since only whole windows are read.
    this.hear(new Int16Array(WINDOW - this.rest.length))
    this.endSentence(this.sound.length)
    this.isFinished = true
  }

  /** Whether there are complete sentences to be read or delivered. */
  get hasEnded(): boolean {
    return this.ended.length > 0 || (this.isFinished && this.last !== null)
  }

  get hasWork(): boolean {
    return this.hasEnded || this.isCutDue || this.isPartialDue
  }

  /** Does the next step of the reading. Complete sentences come before the one being spoken. */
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
    // During a pause, read at once. These may be the last words, and then the text is ready when the user
    // ends the dictation.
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
    const shown = voiceEnd < STAMMERING ? withoutRepeatedEnd(text, 1) : text
    const [before, next] = this.linkToLast(shown)
    // Remove the full stop or comma that the speech model has put at the end: the sentence goes on.
    this.parts.partial(before + blankBetween(before, next) + next.replace(/[,.，。]$/, ''))
  }

  private addSentence(text: string, sound: Float32Array[]): void {
    if (!text) {
      // The piece was a noise without words, such as a cough. Compare the last sentence with the next words
      // instead.
      if (this.last) this.last.withNext = null
      return
    }
    // Read the sound across the cut between the last sentence and this one. After the end of the dictation,
    // skip this for long pieces: the user is waiting for the text.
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
    // Keep the end of the silence: the next voice may have begun there without being detected yet.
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
    return readPlausibly(this.parts.read, sound, breaksOff)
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

/**
 * Replaces a comma at the end by a full stop: what the speaker still wanted to add comes in the next
 * sentence, if at all.
 */
const asSentence = (text: string) => text.replace(/,$/, '.').replace(/[，、]$/, '。')
