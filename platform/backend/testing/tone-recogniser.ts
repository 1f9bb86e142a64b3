import { ToneListener } from '../../speech/tones'
import type { Hearing, Recogniser, SpeechEvents } from '../speech/recogniser'

/** Number of samples without a tone that end a sentence: half a second at 16 kHz. */
const PAUSE = 8000
/** Number of samples that are examined at a time. Sound can arrive in long stretches with a pause inside. */
const PIECE = 1600

/**
 * A recogniser for tests, which encode their text in tones: it recognises this text exactly, in any language.
 * Never used outside tests, since the sound of another device could then write into a user's dictation.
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
