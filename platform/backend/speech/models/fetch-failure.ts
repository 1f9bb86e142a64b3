import type { SpeechModelFailure } from '#shared/speech-models/records'

export class FetchFailure extends Error {
  constructor(
    readonly reason: SpeechModelFailure,
    options?: ErrorOptions,
  ) {
    super(`The speech model could not be fetched: ${reason}`, options)
  }
}
