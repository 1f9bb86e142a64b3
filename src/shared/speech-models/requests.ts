import type { SpeechLanguage } from '../languages'

/** "auto" stands for the language of the system. */
export interface SpeechModelRequests {
  /**
   * Begins, or goes on where it was stopped or broken off. The choice of a language in the settings does so by itself.
   */
  fetchSpeechModel(language: SpeechLanguage): void
  stopSpeechModel(language: SpeechLanguage): void
  /** Opens the licence that came along with a model. */
  openSpeechModelLicence(language: SpeechLanguage): void
}
