import { formatTimeOfDay } from '../base/time-labels'

interface Day {
  key: string
  heading: string
  weekday: string
}

const UNKNOWN_DAY: Day = { key: '', heading: '', weekday: '' }

/** Formats dates and times for one locale. */
class DateLabels {
  readonly locale: string
  readonly #full: Intl.DateTimeFormat
  readonly #heading: Intl.DateTimeFormat
  readonly #weekday: Intl.DateTimeFormat
  readonly #days = new Map<string, Day>()

  constructor(locale: string) {
    this.locale = locale
    this.#full = new Intl.DateTimeFormat(locale, {
      ...{ year: 'numeric', month: 'numeric', day: 'numeric' },
      ...{ hour: 'numeric', minute: 'numeric', second: 'numeric' },
    })
    this.#heading = new Intl.DateTimeFormat(locale, { year: 'numeric', month: 'long', day: 'numeric' })
    this.#weekday = new Intl.DateTimeFormat(locale, { weekday: 'long' })
  }

  /** Key and labels of the day of `time`, in milliseconds. 0 means unknown, and has empty labels. */
  day(time: number): Day {
    if (!time) return UNKNOWN_DAY
    const date = new Date(time)
    const [year, month, dayOfMonth] = [date.getFullYear(), date.getMonth() + 1, date.getDate()]
    const key = `${year}-${month}-${dayOfMonth}`
    const known = this.#days.get(key)
    if (known) return known
    const day = {
      key,
      heading: this.locale.startsWith('zh')
        ? `${year} 年 ${month} 月 ${dayOfMonth} 日`
        : this.#heading.format(date),
      weekday: this.#weekday.format(date),
    }
    this.#days.set(key, day)
    return day
  }

  /** The forms in which a time can be searched for: as in the list, and as usual in the user's language. */
  searched(time: number): string {
    if (!time) return ''
    const { heading, weekday } = this.day(time)
    const labels = [this.#full.format(time), formatTimeOfDay(time, 'seconds'), heading, weekday]
    return [...labels, heading.replaceAll(' ', '')].join('\n')
  }
}

let latest: DateLabels | undefined

/** Keeps the formats of the last locale: creating them takes as long as writing a hundred labels. */
export function dateLabels(locale: string): DateLabels {
  if (latest?.locale !== locale) latest = new DateLabels(locale)
  return latest
}
