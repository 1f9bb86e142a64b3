/*
 * Renders buttons for the three fixed filters, a menu for the groups and a button that opens the
 * bar for a new group. It keeps no state of its own: the pressed filter and the counts derive from
 * the page state. A click sends an action to the store, whose reducer sets the filter and so
 * changes what is passed in here.
 */
import { FolderPlus } from 'lucide-react'
import { useMemo } from 'react'
import { useI18n } from '../../base/i18n'
import { Button } from '../../widgets/Button'
import { countPhrases, type PhraseFilter } from '../phrase-filter'
import type { PhrasesPageState, PhrasesPageStore } from '../phrases-page-state'
import type { PhrasesActions } from '../usePhrasesActions'
import { GroupsMenu } from './GroupsMenu'

interface PhraseFiltersProps {
  state: Pick<PhrasesPageState, 'snapshot' | 'filter'>
  store: PhrasesPageStore
  actions: Pick<PhrasesActions, 'moveGroup'>
}

/** Selects the phrases that the list shows: all, pinned ones, those without a group or of one group. */
export function PhraseFilters({ state, store, actions }: PhraseFiltersProps) {
  const { snapshot, filter } = state
  const { t } = useI18n()
  // Depends on the snapshot alone, so a new filter doesn't make it walk through the phrases again.
  const counts = useMemo(() => countPhrases(snapshot), [snapshot])
  const select = (next: PhraseFilter) => void store.send({ type: 'select_filter', filter: next })
  // `kind` is at once the filter to send and the field of `counts` to show, so these names must
  // match `PhraseCounts`.
  const tab = (kind: 'all' | 'pinned' | 'ungrouped', label: string) => (
    <Button variant="ghost" size="sm" aria-pressed={filter.kind === kind} onClick={() => select({ kind })}>
      {label}
      <span className="phrases-count">{counts[kind]}</span>
    </Button>
  )
  return (
    <div className="phrases-filters">
      {/* biome-ignore lint/a11y/useSemanticElements: these are buttons, not the fields of a form */}
      <div role="group" aria-label={t('常用语')}>
        {tab('all', t('全部'))}
        {tab('pinned', t('已置顶'))}
        {tab('ungrouped', t('未分组'))}
      </div>
      <GroupsMenu groups={snapshot.groups} {...{ filter, counts, store, actions }} onSelect={select} />
      <Button
        variant="ghost"
        size="sm"
        onClick={() => store.send({ type: 'open_group_composer', group: null })}
      >
        <FolderPlus aria-hidden />
        {t('新建分组')}
      </Button>
    </div>
  )
}
