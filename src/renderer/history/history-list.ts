import { dateLabels } from './date-labels'
import type { HistoryRecord } from './history-record'
import type { DateRange, HistoryPageState } from './page-state'

const DAYS_BEFORE_TODAY: Record<Exclude<DateRange, 'all'>, number> = { today: 0, '7d': 6, '30d': 29 }

type HistoryFilter = Pick<HistoryPageState, 'query' | 'dateRange' | 'sortOrder'>

/** Filters entries by search and date range, and sorts them. `today` is when the current day began. */
export function filterHistoryEntries(
  records: HistoryRecord[],
  { query, dateRange, sortOrder }: HistoryFilter,
  today: number,
): HistoryRecord[] {
  const words = query.trim().toLowerCase()
  const earliest = dateRange === 'all' ? null : daysBefore(today, DAYS_BEFORE_TODAY[dateRange])
  const direction = sortOrder === 'desc' ? -1 : 1
  return records
    .filter(
      record =>
        (earliest === null || record.createdMs >= earliest) && (!words || record.searchText.includes(words)),
    )
    .sort((a, b) => direction * (a.createdMs - b.createdMs))
}

/** Counts calendar days, not 24 hours each: a day on which the clocks change is longer or shorter. */
function daysBefore(today: number, days: number): number {
  const date = new Date(today)
  return date.setDate(date.getDate() - days)
}

export interface DayGroup {
  dateKey: string
  heading: string
  weekday: string
  records: HistoryRecord[]
}

export function groupEntriesByDay(records: HistoryRecord[], locale: string): DayGroup[] {
  const groups = new Map<string, DayGroup>()
  for (const record of records) {
    const { key, heading, weekday } = dateLabels(locale).day(record.createdMs)
    const group = groups.get(key)
    if (group) group.records.push(record)
    else groups.set(key, { dateKey: key, heading, weekday, records: [record] })
  }
  return [...groups.values()]
}
