import type { SpeechLanguage } from '#shared/languages'
import { Refusal } from '../http/refusal'
import { SpeechModels } from './models/speech-models'
import type { Recogniser } from './recogniser'
import { RecogniserProcess } from './recogniser-process'

/** A model takes some 400 MB. It stays for as long as somebody dictates now and then. */
const KEPT_MS = 10 * 60_000

/** Understands each language that has a model. */
export class Recognisers {
  /** By the folder of their model, which several languages may share. */
  private readonly known = new Map<string, RecogniserProcess>()

  /** `program` is the built recogniser. */
  constructor(
    private readonly program: string,
    private readonly models = new SpeechModels(),
    private readonly keptMs = KEPT_MS,
  ) {}

  for(chosen: string): Recogniser {
    const language = this.models.languageFor(chosen)
    const folder = this.models.folderOf(language)
    if (folder === null) return this.missing(language)
    const recogniser = this.known.get(folder) ?? new RecogniserProcess(this.program, folder, this.keptMs)
    this.known.set(folder, recogniser)
    return recogniser
  }

  close(): void {
    for (const recogniser of this.known.values()) recogniser.close()
  }

  /** Says so only when the text is due: until then the recording grows, and it is all that its speaker will have. */
  private missing(language: SpeechLanguage): Recogniser {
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
