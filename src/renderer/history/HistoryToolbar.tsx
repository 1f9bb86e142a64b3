/*
 * Shows the history's current query, date range and sort order, and sends changes to the page
 * store. It holds no state of its own: a change comes back through the `state` prop. The menu of
 * date ranges is built here but opened by the parent.
 */
import { ArrowDownWideNarrow, ArrowUpNarrowWide, CalendarDays, ChevronDown } from 'lucide-react'
import { useI18n } from '../base/i18n'
import { Button } from '../widgets/Button'
import { SearchField } from '../widgets/SearchField'
import type { ContextMenuEntry } from '../widgets/useContextMenu'
import { DATE_RANGES, type DateRange, type HistoryPageState, type HistoryPageStore } from './page-state'

/** Translation keys of the time filters. */
const RANGE_NAMES: Record<DateRange, string> = {
  all: '全部日期',
  today: '今天',
  '7d': '最近 7 天',
  '30d': '最近 30 天',
}

interface HistoryToolbarProps {
  state: Pick<HistoryPageState, 'query' | 'dateRange' | 'sortOrder'>
  store: HistoryPageStore
  /**
   * Gets the clicked button along with the items, so the parent can place the menu at it.
   */
  onOpenMenu: (button: Element, items: ContextMenuEntry[]) => void
  onEnterList: () => void
}

/** Search field, date range and sort order of the history. */
export function HistoryToolbar({ state, store, onOpenMenu, onEnterList }: HistoryToolbarProps) {
  const { query, dateRange, sortOrder } = state
  const { t } = useI18n()
  // Follows the order of `DATE_RANGES` and ticks the current range. The labels are translated
  // during rendering, so they follow the language.
  const ranges = DATE_RANGES.map(range => ({
    label: t(RANGE_NAMES[range]),
    checked: range === dateRange,
    // `void` drops the result of `send`, so the handler returns nothing to the menu.
    onClick: () => void store.send({ type: 'dateRange.set', dateRange: range }),
  }))
  return (
    <div className="list-screen__toolbar">
      <SearchField
        query={query}
        placeholder={t('搜索输出内容…')}
        onChange={text => store.send({ type: 'query.set', query: text })}
        onEnterList={onEnterList}
      />
      <Button variant="ghost" aria-haspopup="menu" onClick={event => onOpenMenu(event.currentTarget, ranges)}>
        <CalendarDays aria-hidden />
        {t(RANGE_NAMES[dateRange])}
        <ChevronDown aria-hidden />
      </Button>
      <Button variant="ghost" onClick={() => store.send({ type: 'sortOrder.toggle' })}>
        {sortOrder === 'desc' ? <ArrowDownWideNarrow aria-hidden /> : <ArrowUpNarrowWide aria-hidden />}
        {t(sortOrder === 'desc' ? '时间倒序' : '时间正序')}
      </Button>
    </div>
  )
}
