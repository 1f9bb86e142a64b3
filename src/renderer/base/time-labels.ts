// How lists write when something was. One form of it everywhere, so that rows of different screens can be compared.

/** On the 24-hour clock in every language. A time that is unknown is 0. */
export function formatTimeOfDay(time: number, precision: 'minutes' | 'seconds' = 'minutes'): string {
  if (!time) return ''
  const date = new Date(time)
  const parts = [date.getHours(), date.getMinutes(), ...(precision === 'seconds' ? [date.getSeconds()] : [])]
  return parts.map(part => String(part).padStart(2, '0')).join(':')
}

/** With the year once it is longer than a year ago. */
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
