import type { ReactNode } from 'react'
import { useI18n } from '../base/i18n'
import './SelectionBar.css'
import './form.css'

interface SelectionBarProps {
  /** All that were found, also those below the rows that are drawn; null while some are still to come. */
  foundIds: string[] | null
  selected: ReadonlySet<string>
  onToggleAll: (foundIds: string[]) => void
  /** Other words for how many there are, and how many of them are ticked. */
  labels?: { all: string; selected: string }
  /** What can be done with the selected ones. */
  children: ReactNode
}

/** How many rows of a list are ticked. */
export function SelectionBar({ foundIds, selected, onToggleAll, labels, children }: SelectionBarProps) {
  const { t } = useI18n()
  return (
    <div className="selection-bar" role="toolbar" aria-label={t('多选')}>
      <label className="selection-bar__all">
        <input
          type="checkbox"
          disabled={!foundIds}
          checked={Boolean(foundIds?.length) && foundIds!.every(id => selected.has(id))}
          onChange={() => onToggleAll(foundIds!)}
        />
        {foundIds ? (labels?.all ?? t('全选 ({{count}})', { count: foundIds.length })) : t('加载中...')}
      </label>
      <span className="selection-bar__count" role="status">
        {labels?.selected ?? t('已选 {{count}}', { count: selected.size })}
      </span>
      {children}
    </div>
  )
}
