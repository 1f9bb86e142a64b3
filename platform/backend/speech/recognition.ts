import { ToneListener } from '../../speech/tones'
import { EnglishRecogniser } from './english-recogniser'
import { SpeechGate } from './speech-gate'

export type RecognitionEvents = {
  /** The newest reading of what follows the committed text. */
  partial(text: string): void
  /** The next piece of committed text. */
  final(text: string): void
}

/** Sound this long after the last tone ends the sentence: half a second at 16 kHz. */
const PAUSE = 8000
/** Sound may come in long stretches; tones must be heard before the gate has let them through. */
const PIECE = 1600

/** Turns the sound of one dictation into text: tones exactly, English speech as well as it is understood. */
export class Recognition {
  private readonly tones = new ToneListener()
  private readonly gate = new SpeechGate()
  private english: EnglishRecogniser | null = null
  private committed = ''
  private toneText = ''
  private sinceTones = 0

  constructor(private readonly events: RecognitionEvents) {}

  get text(): string {
    return this.committed + this.toneText
  }

  hear(pcm: Int16Array): void {
    for (let start = 0; start < pcm.length; start += PIECE) this.hearPiece(pcm.subarray(start, start + PIECE))
  }

  /** Settles when all that was heard is committed. */
  async finish(): Promise<void> {
    this.commitTones()
    this.recogniseEnglish(this.gate.flush())
    await this.english?.finish()
  }

  stop(): void {
    this.english?.stop()
  }

  private hearPiece(pcm: Int16Array): void {
    const speech = this.gate.pass(pcm)
    const text = this.tones.hear(pcm)
    this.sinceTones += pcm.length
    if (text) {
      this.gate.silence()
      this.sinceTones = 0
      this.toneText += text
      this.events.partial(this.toneText)
    } else if (this.sinceTones >= PAUSE) this.commitTones()
    this.recogniseEnglish(speech)
  }

  private recogniseEnglish(speech: Int16Array[]): void {
    for (const sound of speech) {
      if (!this.english && sound.every(sample => sample === 0)) continue
      this.english ??= new EnglishRecogniser(text => this.commitEnglish(text))
      this.english.hear(sound)
    }
  }

  private commitEnglish(text: string): void {
    const isFirstWord = this.committed === '' || /\s$/.test(this.committed)
    const piece = isFirstWord ? text : ` ${text}`
    this.events.partial(piece)
    this.commit(piece)
  }

  private commitTones(): void {
    if (this.toneText) this.commit(this.toneText)
    this.toneText = ''
  }

  private commit(piece: string): void {
    this.committed += piece
    this.events.final(piece)
  }
}
