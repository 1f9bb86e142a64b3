import { useI18n } from '../base/i18n'
import { SegmentedTabs } from '../widgets/SegmentedTabs'
import type { TodoTab } from './page-state'

interface TodoTabsProps {
  tab: TodoTab
  counts: Record<TodoTab, number>
  onSelect: (tab: TodoTab) => void
}

export function TodoTabs({ tab, counts, onSelect }: TodoTabsProps) {
  const { t } = useI18n()
  return (
    <div className="list-screen__toolbar">
      <SegmentedTabs
        ariaLabel={t('待办筛选')}
        selected={tab}
        tabs={[
          { value: 'all', label: `${t('全部')} ${counts.all}` },
          { value: 'active', label: `${t('进行中')} ${counts.active}` },
          { value: 'done', label: t('已完成') },
        ]}
        // A click on the tab that is already selected closes the details of a to-do.
        onPress={onSelect}
      />
    </div>
  )
}
