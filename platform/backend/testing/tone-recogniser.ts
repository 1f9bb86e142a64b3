import { ToneListener } from '../../speech/tones'
import type { Hearing, Recogniser, SpeechEvents } from '../speech/recogniser'

/** Sound this long after the last tone ends the sentence: half a second at 16 kHz. */
const PAUSE = 8000
/** Sound may come in long stretches, and a pause lies somewhere within. */
const PIECE = 1600

/**
 * Understands the tones in which tests speak, exactly and in any language. What users start never gets to know it: a sound
 * of another device could write into their dictations.
 */
export const toneRecogniser: Recogniser = {
  expectSpeech() {},
  listen: events => new ToneHearing(events),
}

class ToneHearing implements Hearing {
  private readonly tones = new ToneListener()
  private sentence = ''
  private silence = 0

  constructor(private readonly events: SpeechEvents) {}

  hear(pcm: Int16Array): void {
    for (let start = 0; start < pcm.length; start += PIECE) this.hearPiece(pcm.subarray(start, start + PIECE))
  }

  async finish(): Promise<void> {
    this.endSentence()
  }

  stop(): void {}

  private hearPiece(pcm: Int16Array): void {
    const words = this.tones.hear(pcm)
    this.silence = words ? 0 : this.silence + pcm.length
    if (words) {
      this.sentence += words
      this.events.partial(this.sentence)
    } else if (this.silence >= PAUSE) this.endSentence()
  }

  private endSentence(): void {
    if (this.sentence) this.events.final(this.sentence)
    this.sentence = ''
  }
}
