// Sample statistics for a year, made to look real: two busy periods, quiet weekends and days off.
import type { ResolvedUiLanguage } from '#shared/i18n/translate'
import {
  type DictationStats,
  type DictationStatsDay,
  type DictationStatsQuery,
  dictationStatsSchema,
  localTimeZone,
  MAX_STATS_DAYS,
} from '#shared/statistics/records'

const DAY_MS = 86_400_000

const WORDS_PER_MINUTE = {
  zh: { spoken: 192, typed: 45 },
  en: { spoken: 184, typed: 52 },
}

/** Number of words from which a day has the activity level 1, 2, 3 and 4. */
const LEVELS = [1, 75, 150, 230]
const DAYS_OFF = [14, 47, 76]

export function buildDemoStats(
  { tz, days = MAX_STATS_DAYS }: DictationStatsQuery,
  locale: ResolvedUiLanguage,
  now: number,
): DictationStats {
  const speed = WORDS_PER_MINUTE[locale]
  const { timeZone, today } = calendarIn(tz, now)
  const daily = Array.from({ length: days }, (_, index): DictationStatsDay => {
    const daysAgo = days - 1 - index
    const date = new Date(today - daysAgo * DAY_MS)
    const words = wordsOf(daysAgo, date.getUTCDay() % 6 === 0)
    return {
      date: date.toISOString().slice(0, 10),
      words,
      audioMs: Math.round((words * 60_000) / speed.spoken),
      sessions: Math.ceil(words / 49),
      level: LEVELS.filter(from => words >= from).length,
    }
  })

  const sum = (field: 'words' | 'audioMs' | 'sessions') => daily.reduce((total, day) => total + day[field], 0)
  const totalWords = sum('words')
  const totalAudioMs = sum('audioMs')
  const streaks = streaksOf(daily)
  return dictationStatsSchema.parse({
    totalWords,
    totalAudioMs,
    countedAudioMs: totalAudioMs,
    totalSessions: sum('sessions'),
    averageWpm: totalWords ? speed.spoken : 0,
    savedTimeSec: Math.max(0, Math.round((totalWords * 60) / speed.typed - totalAudioMs / 1000)),
    baselineTypingWpm: speed.typed,
    activeDays: daily.filter(({ words }) => words > 0).length,
    currentStreakDays: streaks.at(-1),
    longestStreakDays: Math.max(...streaks),
    timezone: timeZone,
    startDate: daily[0]?.date,
    endDate: daily.at(-1)?.date,
    daily,
  })
}

/**
 * Returns today's date in a time zone as midnight in UTC. An unknown time zone is replaced by the computer's.
 */
function calendarIn(timeZone = localTimeZone(), now: number): { timeZone: string; today: number } {
  try {
    return { timeZone, today: Date.parse(new Intl.DateTimeFormat('en-CA', { timeZone }).format(now)) }
  } catch {
    return calendarIn(localTimeZone(), now)
  }
}

function wordsOf(daysAgo: number, isWeekend: boolean): number {
  const chance = (73 * daysAgo + 37) % 251
  const isBusyTime = daysAgo < 14 || (daysAgo >= 48 && daysAgo <= 75)
  if (DAYS_OFF.includes(daysAgo) || (!isBusyTime && (isWeekend || chance < 42))) return 0
  return isWeekend ? 28 + (chance % 83) : 55 + chance
}

/** For each day, the number of days in a row with dictated words up to then. */
function streaksOf(daily: DictationStatsDay[]): number[] {
  let streak = 0
  return daily.map(({ words }) => {
    streak = words > 0 ? streak + 1 : 0
    return streak
  })
}
