import { z } from 'zod'
import { insertTargetStateSchema, sessionActionSchema, sessionStateSchema } from '../dictation/records'
import { outputModeSchema } from '../settings/schema'
import { languageSchema } from '../speech-models/records'

/** A dictation that has ended. */
export const historyEntrySchema = z.object({
  sessionId: z.string(),
  createdAt: z.string(),
  target: insertTargetStateSchema,
  state: sessionStateSchema,
  rawText: z.string(),
  finalText: z.string(),
  /** The text before its conversion to HTML. Missing if it wasn't converted, or has been changed since. */
  deliveredText: z.string().optional(),
  corrected: z.boolean().default(false),
  model: z.string(),
  latencyMs: z.number().default(0),
  durationMs: z.int().nonnegative().optional(),
  error: z.string().nullable().default(null),
  outputMode: outputModeSchema.default('verbatim'),
  correctionFailed: z.boolean().default(false),
  hasAudio: z.boolean().default(true),
  action: sessionActionSchema.default('insert'),
  /** Set if the speech model for the dictation's language wasn't ready. The text follows once it is. */
  awaitedLanguage: languageSchema.optional(),
})
export type HistoryEntry = z.infer<typeof historyEntrySchema>

export interface RecordingStorageInfo {
  totalBytes: number
  fileCount: number
  /** Number of recordings that belong to no history entry, no note and no running dictation. */
  orphanCount: number
  orphanBytes: number
  /** Size of the disk that holds the recordings, in bytes; 0 when unknown. */
  diskTotal: number
  diskUsed: number
}
