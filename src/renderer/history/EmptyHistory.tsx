import { Clock } from 'lucide-react'
import { useI18n } from '../base/i18n'
import type { HistoryPageState } from './page-state'

/** Says why there is nothing to see. */
export function EmptyHistory({ state }: { state: Pick<HistoryPageState, 'query' | 'dateRange'> }) {
  const { t } = useI18n()
  const isFiltered = state.query !== '' || state.dateRange !== 'all'
  return (
    <div className="list-screen__empty" role="status">
      <Clock aria-hidden />
      <p>{t(isFiltered ? '没有匹配的记录。' : '还没有识别历史')}</p>
    </div>
  )
}
