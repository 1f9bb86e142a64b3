import { expect, test } from 'vitest'
import { countWords, statisticsOf } from './statistics'

test.each([
  ["Don't go forward 10 meters", 5],
  ['明天见 Ann。', 4],
  ['…', 0],
])('%s counts as %i words', (text, words) => expect(countWords(text)).toBe(words))

test('days, streaks and figures follow the calendar of the time zone', () => {
  const now = Date.parse('2026-03-10T02:00:00Z')
  const at = (time: string, words = 60, audioMs = 30_000) => ({ at: Date.parse(time), words, audioMs })
  const dictations = [
    at('2026-03-05T12:00:00Z'),
    at('2026-03-08T17:00:00Z', 500), // the 9th in Shanghai
    at('2026-03-09T17:00:00Z'), // the 10th in Shanghai
    at('2026-02-01T12:00:00Z'), // before the period
  ]
  const statistics = statisticsOf(dictations, 'Asia/Shanghai', 7, now)
  expect(statistics).toMatchObject({
    total_words: 620,
    total_audio_ms: 90_000,
    total_sessions: 3,
    average_wpm: 413,
    saved_time_sec: 840,
    active_days: 3,
    current_streak_days: 2,
    longest_streak_days: 2,
    start_date: '2026-03-04',
    end_date: '2026-03-10',
  })
  expect(statistics.daily.map(day => day.level)).toEqual([0, 1, 0, 0, 0, 3, 1])
  expect(statisticsOf(dictations, 'UTC', 7, now).current_streak_days).toBe(0)
})
