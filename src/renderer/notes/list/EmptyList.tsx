/*
 * Picks one message to stand in for the rows, testing the most specific state first. A failed
 * trash load offers a retry, other loading shows a spinner, and only a finished load is described
 * as empty.
 */
import { NotebookPen, SearchX, Trash2, TriangleAlert } from 'lucide-react'
import { useI18n } from '../../base/i18n'
import { Button } from '../../widgets/Button'
import { Spinner } from '../../widgets/Spinner'
import type { Trash } from './useTrash'

interface EmptyListProps {
  view: 'notes' | 'trash'
  isLoading: boolean
  isFiltered: boolean
  trash: Pick<Trash, 'hasFailed' | 'tryAgain'>
}

/** Shows why the list is empty: still loading, failed to load, nothing found, or no notes at all. */
export function EmptyList({ view, isLoading, isFiltered, trash }: EmptyListProps) {
  const { t } = useI18n()
  // Must precede the plain loading test: the trash still counts as loading after a failure, so the
  // spinner would otherwise hide the retry button.
  if (view === 'trash' && isLoading && trash.hasFailed) {
    return (
      <div className="list-screen__empty" role="alert">
        <TriangleAlert aria-hidden />
        <p>{t('回收站无法加载')}</p>
        <Button onClick={trash.tryAgain}>{t('重试')}</Button>
      </div>
    )
  }
  if (isLoading) {
    return (
      <div className="list-screen__empty notes-list__loading" role="status">
        <Spinner />
        <p>{t('加载中...')}</p>
      </div>
    )
  }
  // A filter outranks the view, so a search without matches in a full trash doesn't claim that the
  // trash is empty.
  const [Icon, text] = isFiltered
    ? [SearchX, t('没有匹配的笔记。')]
    : view === 'trash'
      ? [Trash2, t('回收站是空的')]
      : [NotebookPen, t('还没有笔记')]
  return (
    <div className="list-screen__empty" role="status">
      <Icon aria-hidden />
      <p>{text}</p>
    </div>
  )
}
