import { Clock } from 'lucide-react'
import { useI18n } from '../base/i18n'
import { Spinner } from '../widgets/Spinner'

interface EmptyHistoryProps {
  /** Whether entries that may belong in the list are still loading. */
  isLooking: boolean
  isFiltered: boolean
}

/** Shows why the list is empty: it is still loading, nothing was found, or there are no dictations. */
export function EmptyHistory({ isLooking, isFiltered }: EmptyHistoryProps) {
  const { t } = useI18n()
  const text = isFiltered ? '没有匹配的记录。' : '还没有识别历史'
  return (
    <div className="list-screen__empty" role="status">
      {isLooking ? <Spinner /> : <Clock aria-hidden />}
      <p>{t(isLooking ? '加载中...' : text)}</p>
    </div>
  )
}
