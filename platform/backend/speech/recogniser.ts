/** Recognises speech in the languages of one speech model. */
export type Recogniser = {
  /** Called when a dictation may start soon, so that the speech model can be loaded in advance. */
  expectSpeech(): void
  listen(events: SpeechEvents): Hearing
}

export type SpeechEvents = {
  /** Called with the newest reading of the speech after the last complete sentence. */
  partial(text: string): void
  /** Called with the next complete sentence or, if it is long, with its next piece. */
  final(text: string): void
}

/** The recognition of one dictation, from the first sound to the last sentence. */
export type Hearing = {
  hear(pcm: Int16Array): void
  /** Resolves when all sound is recognised; rejects when that isn't possible. */
  finish(): Promise<void>
  /** Ends the recognition because the text is no longer needed. */
  stop(): void
}
