// Formats times of day and dates for the rows of lists, such as notes and history.

/** Formats a time of day on the 24-hour clock, in every language. An unknown time (0) gives an empty text. */
export function formatTimeOfDay(time: number, precision: 'minutes' | 'seconds' = 'minutes'): string {
  if (!time) return ''
  const date = new Date(time)
  const parts = [date.getHours(), date.getMinutes(), ...(precision === 'seconds' ? [date.getSeconds()] : [])]
  return parts.map(part => String(part).padStart(2, '0')).join(':')
}

/** Formats a date, with the year only if it is more than a year ago. */
export function formatDay(
  time: number,
  locale: string,
  month: 'short' | 'numeric',
  now = Date.now(),
): string {
  const yearAgo = new Date(now)
  yearAgo.setFullYear(yearAgo.getFullYear() - 1)
  return new Date(time).toLocaleDateString(locale, {
    ...(time < yearAgo.getTime() && { year: 'numeric' }),
    month,
    day: 'numeric',
  })
}
