/** Understands one language. */
export type Recogniser = {
  /** Somebody may speak soon. */
  expectSpeech(): void
  listen(events: SpeechEvents): Hearing
}

export type SpeechEvents = {
  /** The newest reading of what follows the last sentence. */
  partial(text: string): void
  /** The next sentence. */
  final(text: string): void
}

/** One speaker, from the first sound to the last sentence. */
export type Hearing = {
  hear(pcm: Int16Array): void
  /** Settles when all that was heard has been understood; rejects when it can't be. */
  finish(): Promise<void>
  /** Nobody wants the text any more. */
  stop(): void
}
