import path from 'node:path'
import { SPEECH_LANGUAGE_CODES } from '#shared/languages'
import { Refusal } from '../http/refusal'
import type { Recogniser } from './recogniser'
import { modelIn } from './recogniser/model'
import { RecogniserProcess } from './recogniser-process'

const PACKAGED_LANGUAGE = 'en'
/** A model takes some 400 MB. It stays for as long as somebody dictates now and then. */
const KEPT_MS = 10 * 60_000

/** The languages that are understood here: English, and each that has a folder of its name with a model. */
export class Recognisers {
  private readonly known = new Map<string, RecogniserProcess>()
  private readonly usersLanguage: string

  /** `program` is the built recogniser, `locale` that of users who have chosen no language. */
  constructor(
    private readonly program: string,
    private readonly dataFolder = '',
    locale = PACKAGED_LANGUAGE,
    private readonly keptMs = KEPT_MS,
  ) {
    const [language = ''] = locale.split('-')
    this.usersLanguage = isKnown(language) ? language : PACKAGED_LANGUAGE
  }

  for(chosen: string): Recogniser {
    // It becomes the name of a folder.
    const language = isKnown(chosen) ? chosen : this.usersLanguage
    const recogniser = this.known.get(language) ?? this.find(language)
    if (!recogniser) return missing(language)
    this.known.set(language, recogniser)
    return recogniser
  }

  close(): void {
    for (const recogniser of this.known.values()) recogniser.close()
  }

  private find(language: string): RecogniserProcess | null {
    const folder = path.join(this.dataFolder, language)
    if (this.dataFolder && modelIn(folder)) return new RecogniserProcess(this.program, folder, this.keptMs)
    return language === PACKAGED_LANGUAGE ? new RecogniserProcess(this.program, '', this.keptMs) : null
  }
}

const isKnown = (language: string) =>
  language !== 'auto' && SPEECH_LANGUAGE_CODES.some(code => code === language)

/** Says so only when the text is due: until then the recording grows, and it is all that its speaker will have. */
function missing(language: string): Recogniser {
  const message = `There is no speech model for the language "${language}".`
  return {
    expectSpeech() {},
    listen: () => ({
      hear() {},
      finish: () => Promise.reject(new Refusal(422, 'speech_language_missing', message, { language })),
      stop() {},
    }),
  }
}
