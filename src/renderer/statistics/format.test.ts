/*
 * Checks how counts, durations and heat map days are written, using tables with values on both
 * sides of the rounding and unit limits.
 */
import { expect, test } from 'vitest'
import { type ResolvedUiLanguage, translateUiText } from '#shared/i18n/translate'
import { formatCompactCount, formatDurationParts, formatHeatmapDay } from './format'

// 1250 is 12.5 tenths of a thousand, which rounds up to 1.3K. 999,949 still counts in K and so
// reads 1000K, while one more switches to M.
test.each([
  [999, '999'],
  [1000, '1K'],
  [1250, '1.3K'],
  [99_940, '99.9K'],
  [123_456, '123K'],
  [999_949, '1000K'],
  [999_950, '1M'],
  [12_345_678, '12.3M'],
  [-1, '0'],
  [Number.NaN, '0'],
])('%d words are written as %s', (count, text) => expect(formatCompactCount(count)).toBe(text))

// 3570 seconds are 59.5 minutes, which round to 60 before the hours are split off, hence "1hr
// 0min" and not "60min".
test.each([
  [0, '0min'],
  [59, '59sec'],
  [89, '1min'],
  [90, '2min'],
  [3570, '1hr 0min'],
  [7260, '2hr 1min'],
])('%d seconds are written as %s', (seconds, text) => {
  const parts = formatDurationParts(seconds, 'en').map(({ value, unit }) => value + unit)
  expect(parts.join(' ')).toBe(text)
})

// An audio time of 900 ms is below the limit of one second, so that day's text has no duration.
test.each<[ResolvedUiLanguage, string, number, number, number, string]>([
  ['en', 'en-US', 1200, 2, 61_000, 'Mar 5, 2026 · 1,200 words · 2 dictations · 1 min'],
  ['en', 'en-US', 1, 1, 900, 'Mar 5, 2026 · 1 word · 1 dictation'],
  ['zh', 'zh-CN', 0, 3, 0, '2026年3月5日 · 3 次听写'],
  ['zh', 'zh-CN', 0, 0, 0, '2026年3月5日 · 无听写记录'],
])(
  'a day of the heat map is described in words (%s)',
  (language, dateLocale, words, sessions, audioMs, text) => {
    const day = { kind: 'day', date: '2026-03-05', level: 1, words, sessions, audioMs } as const
    const t = (source: string, params?: object) => translateUiText(language, source, { ...params })
    expect(formatHeatmapDay(day, { t, language, dateLocale })).toBe(text)
  },
)
