import { ArrowDown, ArrowUp, ChevronDown, Folder, Pencil, Trash2 } from 'lucide-react'
import type { PhraseGroup } from '#shared/phrases/records'
import { useI18n } from '../../base/i18n'
import { Button, PlainButton } from '../../widgets/Button'
import { IconButton } from '../../widgets/IconButton'
import { useDropdown } from '../../widgets/useDropdown'
import { useRowNavigation } from '../../widgets/useRowNavigation'
import { groupIdOf, type PhraseCounts, type PhraseFilter } from '../phrase-filter'
import type { PhrasesPageStore } from '../phrases-page-state'
import type { PhrasesActions } from '../usePhrasesActions'

interface GroupsMenuProps {
  groups: PhraseGroup[]
  filter: PhraseFilter
  counts: PhraseCounts
  store: PhrasesPageStore
  actions: Pick<PhrasesActions, 'moveGroup'>
  onSelect: (filter: PhraseFilter) => void
}

/** The menu of all groups. It selects the group that the list shows, and moves, renames or deletes groups. */
export function GroupsMenu({ groups, filter, counts, store, actions, onSelect }: GroupsMenuProps) {
  const { t } = useI18n()
  const { open, toggle, close, containerRef } = useDropdown()
  const { listProps } = useRowNavigation()
  const shown = groups.find(({ id }) => id === groupIdOf(filter))
  const thenClose = (act: () => void) => () => {
    close()
    act()
  }
  return (
    <div ref={containerRef} className="phrases-groups">
      <Button variant="ghost" size="sm" aria-expanded={open} aria-pressed={Boolean(shown)} onClick={toggle}>
        <Folder aria-hidden />
        <span className="phrases-groups__name">{shown?.name ?? t('分组')}</span>
        {shown && <span className="phrases-count">{counts.ofGroup.get(shown.id)}</span>}
        <ChevronDown aria-hidden />
      </Button>
      {open && (
        <section className="floating-panel phrases-groups__menu" aria-label={t('分组')} {...listProps}>
          {groups.length === 0 && <p>{t('按场景整理常用语，如工作、地址。')}</p>}
          <ul>
            {groups.map((group, index) => (
              <li key={group.id}>
                <PlainButton
                  className="phrases-groups__open"
                  aria-current={group === shown}
                  onClick={thenClose(() => onSelect({ kind: 'group', groupId: group.id }))}
                >
                  <span className="phrases-groups__name">{group.name}</span>
                  <span className="phrases-count">{counts.ofGroup.get(group.id)}</span>
                </PlainButton>
                {index > 0 && (
                  <IconButton label={t('上移')} onClick={() => actions.moveGroup(group, -1)}>
                    <ArrowUp />
                  </IconButton>
                )}
                {index < groups.length - 1 && (
                  <IconButton label={t('下移')} onClick={() => actions.moveGroup(group, 1)}>
                    <ArrowDown />
                  </IconButton>
                )}
                <IconButton
                  label={t('重命名')}
                  onClick={thenClose(() => store.send({ type: 'open_group_composer', group }))}
                >
                  <Pencil />
                </IconButton>
                <IconButton
                  label={t('删除分组')}
                  onClick={thenClose(() =>
                    store.send({ type: 'open_dialog', dialog: { phase: 'confirm_delete_group', group } }),
                  )}
                >
                  <Trash2 />
                </IconButton>
              </li>
            ))}
          </ul>
        </section>
      )}
    </div>
  )
}
