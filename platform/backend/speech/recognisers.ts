import type { SpeechLanguage } from '#shared/languages'
import { Refusal } from '../http/refusal'
import { SpeechModels } from './models/speech-models'
import type { Recogniser } from './recogniser'
import { RecogniserProcess } from './recogniser-process'

/** Time without a dictation after which a speech model is unloaded. It takes about 400 MB of memory. */
const KEPT_MS = 10 * 60_000

/** Provides the recogniser of each language. */
export class Recognisers {
  /** Recognisers by the folder of their model, which several languages may share. */
  private readonly known = new Map<string, RecogniserProcess>()

  /** `program` is the path of the built program that recognises speech. */
  constructor(
    private readonly program: string,
    private readonly models = new SpeechModels(),
    private readonly keptMs = KEPT_MS,
  ) {}

  for(chosen: string): Recogniser {
    const language = this.models.languageFor(chosen)
    const folder = this.models.folderOf(language)
    if (folder === null) return this.refusingRecogniser(language)
    const recogniser = this.known.get(folder) ?? new RecogniserProcess(this.program, folder, this.keptMs)
    this.known.set(folder, recogniser)
    return recogniser
  }

  close(): void {
    for (const recogniser of this.known.values()) recogniser.close()
  }

  /**
   * Replaces the recogniser of a language that has no model. It fails only when the text is due: until then
   * the application records the speech, and that recording is all that the user will have.
   */
  private refusingRecogniser(language: SpeechLanguage): Recogniser {
    const refusal = () => {
      const message = `There is no speech model for the language "${language}".`
      const model = this.models.stateOf(language)
      return new Refusal(422, 'speech_language_missing', message, { language, model })
    }
    return {
      expectSpeech() {},
      listen: () => ({ hear() {}, finish: () => Promise.reject(refusal()), stop() {} }),
    }
  }
}
