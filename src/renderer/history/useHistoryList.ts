import { useEffect, useMemo } from 'react'
import type { HistoryEntry } from '#shared/history/records'
import { useI18n } from '../base/i18n'
import { useToday } from '../base/useToday'
import { filterHistoryEntries, groupEntriesByDay } from './history-list'
import { type HistoryRecord, historyRecordsOf } from './history-record'
import type { HistoryPageState } from './page-state'

/** All entries that match the filters, and the first `visibleCount` of them, grouped by day. */
export function useHistoryList(state: HistoryPageState, history: HistoryEntry[]) {
  const { query, dateRange, sortOrder, visibleCount } = state
  const { dateLocale } = useI18n()
  const today = useToday()
  const records = useMemo(() => historyRecordsOf(history, dateLocale), [history, dateLocale])
  useEffect(() => prepareSearch(records), [records])
  const found = useMemo(
    () => filterHistoryEntries(records, { query, dateRange, sortOrder }, today),
    [records, query, dateRange, sortOrder, today],
  )
  const groups = useMemo(
    () => groupEntriesByDay(found.slice(0, visibleCount), dateLocale),
    [found, visibleCount, dateLocale],
  )
  return { found, groups }
}

/** Builds the search texts in idle moments: thousands would delay the first letter of a search. */
function prepareSearch(records: HistoryRecord[]): () => void {
  let next = 0
  const prepare = (moment: IdleDeadline) => {
    while (next < records.length && moment.timeRemaining() > 1) void records[next++]!.searchText
    if (next < records.length) request = requestIdleCallback(prepare)
  }
  let request = requestIdleCallback(prepare)
  return () => cancelIdleCallback(request)
}
