import { Tabs } from 'radix-ui'
import { useI18n } from '../base/i18n'
import { classNames } from '../widgets/class-names'
import type { TodoTab } from './page-state'
import '../widgets/SegmentedControl.css'

const TABS: { tab: TodoTab; label: string; isCounted: boolean }[] = [
  { tab: 'all', label: '全部', isCounted: true },
  { tab: 'active', label: '进行中', isCounted: true },
  { tab: 'done', label: '已完成', isCounted: false },
]

interface TodoTabsProps {
  tab: TodoTab
  counts: Record<TodoTab, number>
  onSelect: (tab: TodoTab) => void
}

export function TodoTabs({ tab: selected, counts, onSelect }: TodoTabsProps) {
  const { t } = useI18n()
  return (
    <div className="list-screen__toolbar">
      <Tabs.List className="segmented-control" aria-label={t('待办筛选')}>
        {TABS.map(({ tab, label, isCounted }) => (
          <Tabs.Trigger
            key={tab}
            value={tab}
            type="button"
            className={classNames(
              'segmented-control__option',
              tab === selected && 'segmented-control__option--active',
            )}
            // The one that is selected already brings the list back too.
            onClick={() => onSelect(tab)}
          >
            {isCounted ? `${t(label)} ${counts[tab]}` : t(label)}
          </Tabs.Trigger>
        ))}
      </Tabs.List>
    </div>
  )
}
