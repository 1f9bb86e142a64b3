import { existsSync } from 'node:fs'
import path from 'node:path'
import { buildSettings } from '#shared/build-settings'
import { SPEECH_LANGUAGE_CODES, type SpeechLanguage } from '#shared/languages'
import type { PublishedModel } from '#shared/speech-models/published'
import type { SpeechModel, SpeechModels as SpeechModelStates } from '#shared/speech-models/records'
import { modelIn } from '../recogniser/model'
import { ModelFetch } from './model-fetch'

const PACKAGED_LANGUAGE = 'en'

export type SpeechModelsOptions = {
  /**
   * Folder for speech models. Each has a folder in it, named after its language or, if it understands
   * several, after the model. Without `dataFolder`, only English is available.
   */
  dataFolder?: string
  /** The system's locale, for users who haven't chosen a language. */
  locale?: string
  published?: PublishedModel[]
  /** Address at which the archives with speech models are published, without a file name. */
  address?: string
}

/**
 * Knows which languages can be recognised: English, those whose speech model is on this computer, and those
 * whose model can be downloaded.
 */
export class SpeechModels {
  readonly systemLanguage: SpeechLanguage
  private readonly dataFolder: string
  private readonly fetches: ModelFetch[]

  constructor({
    dataFolder = '',
    locale = PACKAGED_LANGUAGE,
    published = buildSettings.speechModels,
    address = buildSettings.speechModelAddress,
  }: SpeechModelsOptions = {}) {
    const [language = ''] = locale.split('-')
    this.systemLanguage = isLanguage(language) ? language : PACKAGED_LANGUAGE
    this.dataFolder = dataFolder
    this.fetches = dataFolder ? published.map(model => new ModelFetch(model, { address, dataFolder })) : []
  }

  /** The language that a setting stands for: "auto" and unknown values mean the language of the system. */
  languageFor(chosen: string): SpeechLanguage {
    return isLanguage(chosen) ? chosen : this.systemLanguage
  }

  /**
   * The folder with the speech model of a language: empty for the one that comes with the application, `null`
   * when there is none.
   */
  folderOf(language: SpeechLanguage): string | null {
    const own = this.dataFolder && path.join(this.dataFolder, language)
    const folder = [own, this.fetchOf(language)?.folder].find(place => place && modelIn(place))
    return folder ?? (language === PACKAGED_LANGUAGE ? '' : null)
  }

  stateOf(language: SpeechLanguage): SpeechModel {
    const folder = this.folderOf(language)
    if (folder === null) return this.fetchOf(language)?.state ?? { state: 'unknown-language' }
    return { state: 'ready', hasLicence: folder !== '' && existsSync(path.join(folder, 'LICENSE')) }
  }

  get states(): SpeechModelStates {
    const languages = SPEECH_LANGUAGE_CODES.filter(isLanguage)
    return {
      systemLanguage: this.systemLanguage,
      languages: Object.fromEntries(languages.map(language => [language, this.stateOf(language)])),
    }
  }

  get isFetching(): boolean {
    return this.fetches.some(({ isRunning }) => isRunning)
  }

  fetch(language: SpeechLanguage): void {
    if (this.folderOf(language) === null) this.fetchOf(language)?.start()
  }

  stop(language: SpeechLanguage): void {
    this.fetchOf(language)?.stop()
  }

  /** Continues the downloads that were neither complete nor stopped when the last back end exited. */
  resume(): void {
    for (const fetch of this.fetches) fetch.resume()
  }

  async close(): Promise<void> {
    await Promise.all(this.fetches.map(fetch => fetch.close()))
  }

  private fetchOf(language: SpeechLanguage): ModelFetch | undefined {
    return this.fetches.find(({ languages }) => languages.includes(language))
  }
}

const isLanguage = (code: string): code is SpeechLanguage =>
  code !== 'auto' && SPEECH_LANGUAGE_CODES.some(known => known === code)
