import { DATE_LOCALES, type ResolvedUiLanguage, type Translate } from '#shared/i18n/translate'
import type { HeatmapCell } from './heatmap'

/** A number and its unit, which is shown in smaller letters. */
export interface ValuePart {
  value: string
  unit: string
}

/** The language in which figures are written. Pages get it from `useI18n`. */
export interface FigureTexts {
  t: Translate
  language: ResolvedUiLanguage
  dateLocale: string
}

const dateFormat = (language: ResolvedUiLanguage) =>
  new Intl.DateTimeFormat(DATE_LOCALES[language], { dateStyle: 'medium', timeZone: 'UTC' })
/** Creates the date formats only once: the heat map formats many dates, and creating a format is slow. */
const dateFormats = { zh: dateFormat('zh'), en: dateFormat('en') }

const DURATION_UNITS: Record<ResolvedUiLanguage, Record<'hour' | 'minute' | 'second', string>> = {
  zh: { hour: '小时', minute: '分钟', second: '秒' },
  en: { hour: 'hr', minute: 'min', second: 'sec' },
}

/** Shortens a count to about three digits, as in "99.9K". */
export function formatCompactCount(count: number, locale = 'zh-CN'): string {
  const whole = wholeCount(count)
  if (whole < 1000) return whole.toLocaleString(locale)
  const [divisor, sign] = whole < 999_950 ? [1000, 'K'] : [1_000_000, 'M']
  const quotient = whole / divisor
  return `${quotient < 100 ? Math.round(whole / (divisor / 10)) / 10 : Math.round(quotient)}${sign}`
}

export function formatDurationParts(seconds: number, language: ResolvedUiLanguage): ValuePart[] {
  const units = DURATION_UNITS[language]
  const whole = wholeCount(seconds)
  if (whole > 0 && whole < 60) return [{ value: String(whole), unit: units.second }]
  const minutes = Math.round(whole / 60)
  const rest = { value: String(minutes % 60), unit: units.minute }
  if (minutes < 60) return [rest]
  return [{ value: String(Math.floor(minutes / 60)), unit: units.hour }, rest]
}

/** The text of a day in the heat map, for its tooltip and for screen readers. */
export function formatHeatmapDay(
  { date, words, audioMs, sessions }: Extract<HeatmapCell, { kind: 'day' }>,
  { t, language, dateLocale }: FigureTexts,
): string {
  const facts = [dateFormats[language].format(new Date(date))]
  if (words > 0) facts.push(t('{{words}} 字', { words: words.toLocaleString(dateLocale), count: words }))
  if (words > 0 || sessions > 0) facts.push(t('{{count}} 次听写', { count: sessions }))
  if (audioMs >= 1000) facts.push(formatDurationText(audioMs / 1000, language))
  if (facts.length === 1) facts.push(t('无听写记录'))
  return facts.join(' · ')
}

function formatDurationText(seconds: number, language: ResolvedUiLanguage): string {
  return formatDurationParts(seconds, language)
    .map(({ value, unit }) => `${value} ${unit}`)
    .join(' ')
}

const wholeCount = (count: number) => (Number.isFinite(count) ? Math.max(0, Math.round(count)) : 0)
