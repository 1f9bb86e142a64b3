// Arranges the days of a year in weeks. They are counted in UTC, where no clock change makes a day shorter.
import { DATE_LOCALES, type ResolvedUiLanguage } from '#shared/i18n/translate'
import type { DictationStatsDay } from '#shared/statistics/records'

export const HEATMAP_PAGE_WEEKS = 21

const DAY_MS = 24 * 3600 * 1000

/** Weeks are always whole: a "pad" day is before the period of the statistics, a "future" day after it. */
export type HeatmapCell = { kind: 'pad' | 'future'; date: string } | ({ kind: 'day' } & DictationStatsDay)

export interface HeatmapWeek {
  /** Date of the week's Sunday. */
  weekStartDate: string
  /** The days from Sunday to Saturday. */
  cells: HeatmapCell[]
}

export function buildHeatmapWeeks(daily: readonly DictationStatsDay[], endDate: string): HeatmapWeek[] {
  const start = parseIsoDate(daily[0]?.date)
  const end = parseIsoDate(endDate) ?? parseIsoDate(daily.at(-1)?.date)
  if (start === null || end === null || start > end) return []

  const days = new Map(daily.map(day => [day.date, day]))
  const cellOf = (time: number): HeatmapCell => {
    const date = toIsoDate(time)
    if (time < start) return { kind: 'pad', date }
    if (time > end) return { kind: 'future', date }
    return { kind: 'day', date, words: 0, audioMs: 0, sessions: 0, level: 0, ...days.get(date) }
  }
  const weeks: HeatmapWeek[] = []
  const firstSunday = start - new Date(start).getUTCDay() * DAY_MS
  for (let sunday = firstSunday; sunday <= end; sunday += 7 * DAY_MS) {
    const cells = Array.from({ length: 7 }, (_, day) => cellOf(sunday + day * DAY_MS))
    weeks.push({ weekStartDate: toIsoDate(sunday), cells })
  }
  return weeks
}

/** Empty weeks up to today, shown until the statistics have loaded. */
export function blankHeatmapWeeks(today = Date.now()): HeatmapWeek[] {
  const start = toIsoDate(today - HEATMAP_PAGE_WEEKS * 7 * DAY_MS)
  return buildHeatmapWeeks([{ date: start, words: 0, audioMs: 0, sessions: 0, level: 0 }], toIsoDate(today))
}

/** The weeks that are shown together. They end `pageOffset` weeks before the newest one. */
export function pageHeatmapWeeks(weeks: HeatmapWeek[], pageOffset: number, size = HEATMAP_PAGE_WEEKS) {
  const maxOffset = Math.max(0, weeks.length - size)
  const offset = Math.min(Math.max(0, pageOffset), maxOffset)
  const end = weeks.length - offset
  return {
    weeks: weeks.slice(Math.max(0, end - size), end),
    offset,
    maxOffset,
    hasEarlier: offset < maxOffset,
    hasLater: offset > 0,
  }
}

export interface MonthLabel {
  weekIndex: number
  month: string
}

/** The name of a month is shown at its first visible week, unless it would overlap another name. */
export function heatmapMonthLabels(
  weeks: readonly HeatmapWeek[],
  language: ResolvedUiLanguage,
  gap = 3,
): MonthLabel[] {
  const month = language === 'zh' ? 'long' : 'short'
  const names = new Intl.DateTimeFormat(DATE_LOCALES[language], { month, timeZone: 'UTC' })
  const labels: MonthLabel[] = []
  let lastMonth = ''
  for (const [weekIndex, { cells }] of weeks.entries()) {
    const days = cells.filter(({ kind }) => kind === 'day')
    const day = days.find(({ date }) => date.endsWith('-01')) ?? days[0]
    const ofWeek = day?.date.slice(0, 7)
    if (!day || !ofWeek || ofWeek === lastMonth) continue
    lastMonth = ofWeek
    if (weekIndex - (labels.at(-1)?.weekIndex ?? -gap) < gap) continue
    labels.push({ weekIndex, month: names.format(parseIsoDate(day.date)!) })
  }
  return labels
}

/** Parses a date like "2026-03-05". `null` for any other text, and for days that don't exist. */
export function parseIsoDate(date = ''): number | null {
  const time = /^\d{4}-\d{2}-\d{2}$/.test(date) ? Date.parse(date) : Number.NaN
  // Refuses the 30th of February, which `Date.parse` would take for a day in March.
  return !Number.isNaN(time) && toIsoDate(time) === date ? time : null
}

const toIsoDate = (time: number) => new Date(time).toISOString().slice(0, 10)
