import { z } from 'zod'

/** Greatest number of days for which statistics can be requested, which is also the default. */
export const MAX_STATS_DAYS = 366

const MAX_TIME_ZONE_CHARS = 64

const countSchema = z.int().nonnegative()

export const dictationStatsDaySchema = z.object({
  date: z.string().regex(/^\d{4}-\d{2}-\d{2}$/),
  words: countSchema,
  audioMs: countSchema,
  sessions: countSchema,
  /** How much the user dictated on that day, as a shade of the activity grid. */
  level: z.int().min(0).max(4),
})
export type DictationStatsDay = z.infer<typeof dictationStatsDaySchema>

export const dictationStatsSchema = z.object({
  totalWords: countSchema,
  totalAudioMs: countSchema,
  /** Duration of the recordings from which `averageWpm` is calculated. */
  countedAudioMs: countSchema,
  totalSessions: countSchema,
  averageWpm: countSchema,
  /** Time that the user has saved compared with typing at `baselineTypingWpm`. */
  savedTimeSec: countSchema,
  baselineTypingWpm: z.int().min(1),
  activeDays: countSchema,
  currentStreakDays: countSchema,
  longestStreakDays: countSchema,
  timezone: z.string(),
  startDate: z.string(),
  endDate: z.string(),
  daily: z.array(dictationStatsDaySchema),
})
export type DictationStats = z.infer<typeof dictationStatsSchema>

export const dictationStatsQuerySchema = z.object({
  tz: z.string().trim().min(1).max(MAX_TIME_ZONE_CHARS).optional(),
  days: z.int().min(1).max(MAX_STATS_DAYS).optional(),
})
export type DictationStatsQuery = z.infer<typeof dictationStatsQuerySchema>

export function localTimeZone(): string {
  const zone: string | undefined = Intl.DateTimeFormat().resolvedOptions().timeZone
  return zone && zone.length <= MAX_TIME_ZONE_CHARS ? zone : 'Asia/Shanghai'
}
