import type { ReactNode } from 'react'
import { useI18n } from '../base/i18n'
import './SelectionBar.css'
import './form.css'

interface SelectionBarProps {
  /** Ids of all entries found, even if their rows aren't rendered yet. `null` while entries are loading. */
  foundIds: string[] | null
  selected: ReadonlySet<string>
  onToggleAll: (foundIds: string[]) => void
  /** Texts that replace the usual ones for "select all" and for the number of selected entries. */
  labels?: { all: string; selected: string }
  /** Buttons that act on the selected entries. */
  children: ReactNode
}

/** The toolbar of a list while the user selects rows: it selects all, and shows how many are selected. */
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
