import { z } from 'zod'

export const updateStateSchema = z.enum([
  'idle',
  'checking',
  'available',
  'downloading',
  'downloaded',
  'up-to-date',
  'error',
])
export type UpdateState = z.infer<typeof updateStateSchema>

export const updateInfoSchema = z.object({
  state: updateStateSchema.default('idle'),
  version: z.string().default(''),
  /** Progress of the download in percent. */
  progress: z.number().default(0),
  error: z.string().default(''),
  isFirstRunAfterUpdate: z.boolean().default(false),
  previousVersion: z.string().default(''),
  installedVersion: z.string().default(''),
  releaseTitle: z.string().default(''),
  releaseTitleEn: z.string().default(''),
  hasReleaseNote: z.boolean().default(false),
  releaseNotes: z.string().default(''),
  /** The running version is no longer supported: dictation is refused until the user updates. */
  updateRequired: z.boolean().default(false),
  downloadUrl: z.string().default(''),
  backgroundDownload: z.boolean().default(false),
})
export type UpdateInfo = z.infer<typeof updateInfoSchema>

/** Summary of a version's release notes. `title` is in Chinese, `titleEn` in English. */
export const releaseNoteSummarySchema = z.object({
  version: z.string(),
  title: z.string(),
  titleEn: z.string(),
  date: z.string(),
  coverUrl: z.string().nullable(),
})
export type ReleaseNoteSummary = z.infer<typeof releaseNoteSummarySchema>

export const releaseNoteSchema = releaseNoteSummarySchema.extend({ body: z.string(), bodyEn: z.string() })
export type ReleaseNote = z.infer<typeof releaseNoteSchema>
