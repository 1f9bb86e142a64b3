/*
 * Offers the bulk actions for the selected phrases. The group menu is a select that stays on its
 * prompt, so each choice acts as a command and not as a lasting value. Moving happens at once
 * through `actions`, whereas deleting only opens a confirmation through the store.
 */
import type { Phrase, PhraseGroup } from '#shared/phrases/records'
import { useI18n } from '../base/i18n'
import { Button } from '../widgets/Button'
import { Select } from '../widgets/Select'
import { SelectionBar } from '../widgets/SelectionBar'
import type { PhrasesPageStore } from './phrases-page-state'
import type { PhrasesActions } from './usePhrasesActions'

interface PhraseSelectionBarProps {
  store: PhrasesPageStore
  actions: Pick<PhrasesActions, 'moveSelection'>
  groups: PhraseGroup[]
  found: Phrase[]
  selection: ReadonlySet<string>
}

/**
 * Values for the two options that aren't groups. They share the select with the group ids, so no
 * group may have either as its id.
 */
const NOWHERE = '__placeholder__'
const NO_GROUP = '__ungrouped__'

/** The bar above the list in selection mode. It moves the selected phrases to a group or deletes them. */
export function PhraseSelectionBar({ store, actions, groups, found, selection }: PhraseSelectionBarProps) {
  const { t } = useI18n()
  // Turns an option into a target: the prompt does nothing, `NO_GROUP` becomes null, and a group
  // id is passed on as it is.
  const moveTo = (place: string) => {
    if (place !== NOWHERE) void actions.moveSelection(place === NO_GROUP ? null : place)
  }
  // Selecting all covers each found phrase, even those further down that the list hasn't drawn
  // yet. The delete button copies the ids into the dialog, which thus keeps the set that was
  // selected at the click.
  return (
    <SelectionBar
      foundIds={found.map(({ id }) => id)}
      selected={selection}
      labels={{ all: t('全选'), selected: t('已选 {{count}} 项', { count: selection.size }) }}
      onToggleAll={visibleIds => store.send({ type: 'toggle_select_all', visibleIds })}
    >
      <Select value={NOWHERE} ariaLabel={t('移至分组')} onChange={moveTo}>
        <option value={NOWHERE}>{t('移至分组…')}</option>
        <option value={NO_GROUP}>{t('未分组')}</option>
        {groups.map(({ id, name }) => (
          <option key={id} value={id}>
            {name}
          </option>
        ))}
      </Select>
      <Button
        size="sm"
        variant="ghost"
        disabled={selection.size === 0}
        onClick={() =>
          store.send({
            type: 'open_dialog',
            dialog: { phase: 'confirm_delete_phrases', ids: [...selection] },
          })
        }
      >
        {t('删除')}
      </Button>
      <Button size="sm" variant="ghost" onClick={() => store.send({ type: 'toggle_select_mode' })}>
        {t('完成')}
      </Button>
    </SelectionBar>
  )
}
