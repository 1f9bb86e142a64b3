import { blankBetween } from './blank-between'
import type { Hearing, Recogniser } from './recogniser'

export type RecognitionEvents = {
  /** The newest reading of what follows the committed text. */
  partial(text: string): void
  /** The next piece of committed text. */
  final(text: string): void
}

/** Makes one text of the sentences of a dictation. */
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

  /** Settles when all that was heard is committed. */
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
