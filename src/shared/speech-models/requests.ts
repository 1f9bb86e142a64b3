import type { SpeechLanguage } from '../languages'

/** Requests about the speech model of a language. "auto" stands for the language of the system. */
export interface SpeechModelRequests {
  /**
   * Starts a download, or continues one that was interrupted. This also happens by itself when the user
   * chooses a language in the settings.
   */
  fetchSpeechModel(language: SpeechLanguage): void
  stopSpeechModel(language: SpeechLanguage): void
  /** Opens the licence of a speech model. */
  openSpeechModelLicence(language: SpeechLanguage): void
}
