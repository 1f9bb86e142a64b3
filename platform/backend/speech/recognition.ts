import { ToneListener } from '../../speech/tones'
import type { Hearing, Recogniser } from './recogniser'

export type RecognitionEvents = {
  /** The newest reading of what follows the committed text. */
  partial(text: string): void
  /** The next piece of committed text. */
  final(text: string): void
}

/** Sound this long after the last tone ends the sentence: half a second at 16 kHz. */
const PAUSE = 8000
/** Sound may come in long stretches, and a pause lies somewhere within. */
const PIECE = 1600
/** Chinese and Japanese have no blanks between sentences. */
const JOINED_AT_END = /(?:\s|[\p{sc=Han}\p{sc=Hiragana}\p{sc=Katakana}。，！？、]|^)$/u
const JOINED_AT_START = /^[\p{sc=Han}\p{sc=Hiragana}\p{sc=Katakana}]/u

/** Turns the sound of one dictation into text: speech as it is understood, tones exactly. */
export class Recognition {
  private readonly tones = new ToneListener()
  private readonly speech: Hearing | null
  private committed = ''
  private toneText = ''
  private sinceTones = 0
  private isInTones = false

  /** Without a recogniser it understands tones alone. */
  constructor(
    private readonly events: RecognitionEvents,
    recogniser: Pick<Recogniser, 'listen'> | null,
  ) {
    this.speech =
      recogniser?.listen({
        partial: text => this.events.partial(this.following(text)),
        final: text => text && this.commit(this.following(text)),
      }) ?? null
  }

  get text(): string {
    return this.committed + this.toneText
  }

  hear(pcm: Int16Array): void {
    if (!this.isInTones) this.speech?.hear(pcm)
    for (let start = 0; start < pcm.length; start += PIECE) this.hearTones(pcm.subarray(start, start + PIECE))
  }

  /** Settles when all that was heard is committed. */
  async finish(): Promise<void> {
    this.commitTones()
    if (!this.isInTones) await this.speech?.finish()
  }

  stop(): void {
    this.speech?.stop()
  }

  private hearTones(pcm: Int16Array): void {
    const text = this.tones.hear(pcm)
    this.sinceTones += pcm.length
    if (text) {
      // Whatever else was understood until now was the tones.
      this.isInTones = true
      this.speech?.stop()
      this.sinceTones = 0
      this.toneText += text
      this.events.partial(this.toneText)
    } else if (this.sinceTones >= PAUSE) this.commitTones()
  }

  private following(text: string): string {
    const isJoined = JOINED_AT_END.test(this.committed) || JOINED_AT_START.test(text)
    return isJoined || !text ? text : ` ${text}`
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
