import { z } from 'zod'
import { SPEECH_LANGUAGE_CODES, type SpeechLanguage } from '../languages'

export const speechModelFailureSchema = z.enum([
  'no-network',
  /** `neededBytes` says how much room it takes. */
  'disk-full',
  /** Other bytes came than the maker's. It begins anew. */
  'damaged',
  /** The server doesn't hand it out. */
  'refused',
])
export type SpeechModelFailure = z.infer<typeof speechModelFailureSchema>

/** How far a model has come that is fetched in pieces. */
const progress = { receivedBytes: z.number(), totalBytes: z.number() }

/** Whether this computer understands a language, or can learn to. */
export const speechModelSchema = z.discriminatedUnion('state', [
  /** `hasLicence`: one came along that can be read. */
  z.object({ state: z.literal('ready'), hasLicence: z.boolean() }),
  z.object({ state: z.literal('missing'), totalBytes: z.number() }),
  z.object({ state: z.literal('fetching'), ...progress }),
  /** All has come; it takes a few seconds more. */
  z.object({ state: z.literal('unpacking'), totalBytes: z.number() }),
  /** By its user. It goes on when they ask for it. */
  z.object({ state: z.literal('stopped'), ...progress }),
  z.object({
    state: z.literal('failed'),
    reason: speechModelFailureSchema,
    neededBytes: z.number().optional(),
    ...progress,
  }),
  /** Nothing can be fetched for it. */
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

/** What a language of the settings stands for. */
export const spokenLanguage = ({ systemLanguage }: SpeechModels, language: SpeechLanguage) =>
  language === 'auto' ? systemLanguage : language

/** That of a language of the settings. Null where the service understands all languages. */
export function speechModelOf(models: SpeechModels | null, language: SpeechLanguage): SpeechModel | null {
  return models?.languages[spokenLanguage(models, language)] ?? null
}
