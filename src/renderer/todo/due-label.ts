import type { TodoState } from '#shared/todo/records'
import { formatTimeOfDay } from '../base/time-labels'

const DAY_MS = 86_400_000

/** When a to-do is due: the time today, "tomorrow", the weekday within a week, otherwise the date. */
export type TodoDueLabel =
  { kind: 'none' } | { kind: 'tomorrow' } | { kind: 'overdue' | 'today' | 'weekday' | 'date'; label: string }

export function todoDueLabel(
  remindAt: string | null,
  state: TodoState,
  now: number,
  locale: string,
): TodoDueLabel {
  const due = remindAt === null ? Number.NaN : Date.parse(remindAt)
  if (Number.isNaN(due)) return { kind: 'none' }
  const isOverdue = state === 'open' && due < now
  const write = (options: Intl.DateTimeFormatOptions) => new Date(due).toLocaleString(locale, options)
  // Rounds the number of days, because days are 23 or 25 hours long when the clocks change.
  const daysAhead = Math.round((startOfDay(due) - startOfDay(now)) / DAY_MS)
  if (daysAhead === 0) {
    const label = formatTimeOfDay(due)
    return { kind: isOverdue ? 'overdue' : 'today', label }
  }
  if (daysAhead === 1) return { kind: 'tomorrow' }
  if (daysAhead > 1 && daysAhead < 7) return { kind: 'weekday', label: write({ weekday: 'short' }) }
  return { kind: isOverdue ? 'overdue' : 'date', label: write({ month: 'short', day: 'numeric' }) }
}

const startOfDay = (time: number) => new Date(time).setHours(0, 0, 0, 0)

/** Formats the date that is shown below the title of the page. */
export function formatTodoDateHeading(date: Date, locale: string): string {
  const day = { month: 'long', day: 'numeric' } as const
  if (!/^zh/i.test(locale)) return date.toLocaleDateString(locale, { ...day, weekday: 'long' })
  return `${date.toLocaleDateString(locale, day)} ${date.toLocaleDateString(locale, { weekday: 'long' })}`
}
