import type { DictationStats } from '#shared/statistics/records'
import { type FigureTexts, formatCompactCount, formatDurationParts, type ValuePart } from './format'

export interface Figure {
  label: string
  parts: ValuePart[]
  /** The figure's tooltip: the exact number, or how the figure was calculated. */
  hint?: string
}

type Totals = Omit<DictationStats, 'daily' | 'timezone' | 'startDate' | 'endDate'>

/** Totals that are shown while no statistics are known. */
export const NO_TOTALS: Totals = {
  totalWords: 0,
  totalAudioMs: 0,
  countedAudioMs: 0,
  totalSessions: 0,
  averageWpm: 0,
  savedTimeSec: 0,
  baselineTypingWpm: 40,
  activeDays: 0,
  currentStreakDays: 0,
  longestStreakDays: 0,
}

/** The main figures: words dictated, time saved, speed, and total time. */
export function keyFigures(totals: Totals, { t, language, dateLocale }: FigureTexts): Figure[] {
  const { totalWords, savedTimeSec, baselineTypingWpm, averageWpm, totalAudioMs, totalSessions } = totals
  const wordsUnit = language === 'zh' ? '字' : 'words'
  return [
    {
      label: t('口述字数'),
      parts: [{ value: formatCompactCount(totalWords, dateLocale), unit: wordsUnit }],
      hint: t('累计 {{count}} 字', { count: totalWords.toLocaleString(dateLocale) }),
    },
    {
      label: t('节省时间'),
      parts: formatDurationParts(savedTimeSec, language),
      hint: t('按每分钟 {{wpm}} 字打字速度估算', { wpm: baselineTypingWpm }),
    },
    { label: t('平均口述速度'), parts: [{ value: String(averageWpm), unit: t('每分钟字数') }] },
    {
      label: t('总口述时间'),
      parts: formatDurationParts(totalAudioMs / 1000, language),
      hint: t('{{count}} 次听写', { count: totalSessions }),
    },
  ]
}

/** Figures that show how regularly the user dictates. */
export function activityFigures(totals: Totals, { t }: Pick<FigureTexts, 't'>): Figure[] {
  const { activeDays, currentStreakDays, longestStreakDays } = totals
  const inDays = (label: string, days: number) => ({
    label,
    parts: [{ value: String(days), unit: t('天', { count: days }) }],
  })
  return [
    inDays(t('活跃天数'), activeDays),
    inDays(t('当前连续天数'), currentStreakDays),
    inDays(t('最长连续天数'), longestStreakDays),
  ]
}
