import { blankBetween } from './blank-between'
import type { Hearing, Recogniser } from './recogniser'

export type RecognitionEvents = {
  /** Called with the newest reading of the speech after the committed text. It may still change. */
  partial(text: string): void
  /** Called with the next piece of the committed text, which doesn't change any more. */
  final(text: string): void
}

/** Joins the recognised sentences of a dictation into one text. */
export class Recognition {
  private readonly speech: Hearing
  private committed = ''

  constructor(events: RecognitionEvents, recogniser: Pick<Recogniser, 'listen'>) {
    this.speech = recogniser.listen({
      partial: text => events.partial(this.following(text)),
      final: text => {
        if (!text) return
        const piece = this.following(text)
        this.committed += piece
        events.final(piece)
      },
    })
  }

  get text(): string {
    return this.committed
  }

  hear(pcm: Int16Array): void {
    this.speech.hear(pcm)
  }

  /** Resolves when all sound is recognised and its text is committed. */
  finish(): Promise<void> {
    return this.speech.finish()
  }

  stop(): void {
    this.speech.stop()
  }

  private following(text: string): string {
    return blankBetween(this.committed, text) + text
  }
}
