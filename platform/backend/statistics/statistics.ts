import type { DictationRecord } from '../data/records'

const TYPING_WPM = 40
/** Number of words in a day from which its activity counts as level 1, 2, 3 and 4. */
const LEVELS = [1, 200, 500, 1000]
const DAY_MS = 24 * 3600 * 1000

/** Chinese, Japanese and Korean characters count as a word each. */
export function countWords(text: string): number {
  return text.match(/[\p{sc=Han}\p{sc=Hiragana}\p{sc=Katakana}\p{sc=Hangul}]|[\p{L}\p{N}'’-]+/gu)?.length ?? 0
}

/** Computes the statistics of the last `days` days, in the calendar of the time zone. */
export function statisticsOf(
  dictations: DictationRecord[],
  timezone: string,
  days: number,
  now = Date.now(),
) {
  const calendar = new Intl.DateTimeFormat('en-CA', { timeZone: timezone })
  const today = Date.parse(calendar.format(now))
  const daily = Array.from({ length: days }, (_, index) => ({
    date: new Date(today - (days - 1 - index) * DAY_MS).toISOString().slice(0, 10),
    words: 0,
    audio_ms: 0,
    sessions: 0,
    level: 0,
  }))
  const byDate = new Map(daily.map(day => [day.date, day]))

  for (const { at, words, audioMs } of dictations) {
    const day = byDate.get(calendar.format(at))
    if (!day) continue
    day.words += words
    day.audio_ms += audioMs
    day.sessions++
    day.level = Math.max(1, LEVELS.filter(from => day.words >= from).length)
  }

  const sum = (field: 'words' | 'audio_ms' | 'sessions') =>
    daily.reduce((total, day) => total + day[field], 0)
  const words = sum('words')
  const audioMs = sum('audio_ms')
  const streaks = streaksOf(daily.map(day => day.sessions > 0))
  return {
    total_words: words,
    total_audio_ms: audioMs,
    counted_audio_ms: audioMs,
    total_sessions: sum('sessions'),
    average_wpm: audioMs ? Math.round((words * 60_000) / audioMs) : 0,
    saved_time_sec: Math.max(0, Math.round((words * 60) / TYPING_WPM - audioMs / 1000)),
    baseline_typing_wpm: TYPING_WPM,
    active_days: daily.filter(day => day.sessions > 0).length,
    current_streak_days: streaks.at(-1) ?? 0,
    longest_streak_days: Math.max(0, ...streaks),
    timezone,
    start_date: daily[0]?.date ?? '',
    end_date: daily.at(-1)?.date ?? '',
    daily,
  }
}

/** For every day, the number of consecutive active days that end with it. */
function streaksOf(active: boolean[]): number[] {
  let streak = 0
  return active.map(isActive => {
    streak = isActive ? streak + 1 : 0
    return streak
  })
}
