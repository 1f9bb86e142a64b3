import { z } from 'zod'
import { SPEECH_LANGUAGE_CODES, type SpeechLanguage } from '../languages'

export const speechModelFailureSchema = z.enum([
  'no-network',
  /** There isn't enough free disk space. `neededBytes` says how much is needed. */
  'disk-full',
  /** The archive was damaged, or the model couldn't be installed for another reason. */
  'damaged',
  /** Something else than the archive arrived: an error, or the sign-in page of a hotel's network. */
  'refused',
])
export type SpeechModelFailure = z.infer<typeof speechModelFailureSchema>

/** Progress of a download. */
const progress = { receivedBytes: z.number(), totalBytes: z.number() }

/** The state of the speech model for a language. */
export const speechModelSchema = z.discriminatedUnion('state', [
  /** `hasLicence`: the model has a licence file that the user can read. */
  z.object({ state: z.literal('ready'), hasLicence: z.boolean() }),
  z.object({ state: z.literal('missing'), totalBytes: z.number() }),
  z.object({ state: z.literal('fetching'), ...progress }),
  /** The download is complete, and the model is being unpacked. */
  z.object({ state: z.literal('unpacking'), totalBytes: z.number() }),
  /** The user has stopped the download or chosen another language. It doesn't continue by itself. */
  z.object({ state: z.literal('stopped'), ...progress }),
  z.object({
    state: z.literal('failed'),
    reason: speechModelFailureSchema,
    neededBytes: z.number().optional(),
    ...progress,
  }),
  /** There is no speech model for this language. */
  z.object({ state: z.literal('unknown-language') }),
])
export type SpeechModel = z.infer<typeof speechModelSchema>

export const languageSchema = z.enum<SpeechLanguage[]>([...SPEECH_LANGUAGE_CODES])

export const speechModelsSchema = z.object({
  /** The language that "auto" stands for. */
  systemLanguage: languageSchema,
  languages: z.partialRecord(languageSchema, speechModelSchema),
})
export type SpeechModels = z.infer<typeof speechModelsSchema>

/** Returns the language that a setting stands for: "auto" is the language of the system. */
export const spokenLanguage = ({ systemLanguage }: SpeechModels, language: SpeechLanguage) =>
  language === 'auto' ? systemLanguage : language

/**
 * Returns the state of the speech model for a language of the settings; `null` when the states aren't known
 * or the back end needs no models.
 */
export function speechModelOf(models: SpeechModels | null, language: SpeechLanguage): SpeechModel | null {
  return models?.languages[spokenLanguage(models, language)] ?? null
}
