/*
 * Shows a switch for blocking and a button that opens a dialog with the filter lists. Both parts
 * read the settings through selectors and write through the same change function, so they hold no
 * copy of the values. The only local state is whether the dialog is open.
 */
import { useState } from 'react'
import type { AdblockListId } from '#shared/settings/vocabulary'
import { useI18n } from '../../base/i18n'
import { useSettings, useSettingsChange } from '../../base/settings-draft/settings'
import { Button } from '../../widgets/Button'
import { Dialog } from '../../widgets/Dialog'
import { SettingRow } from '../../widgets/SettingRow'
import { SettingsGroup } from '../../widgets/SettingsGroup'
import { Switch } from '../../widgets/Switch'
import { ADBLOCK_FILTER_LISTS } from './adblock-lists'
import './AdblockSection.css'

/** The settings for blocking advertisements on sites that open in Nuvra's own window. */
export function AdblockSection() {
  const { t } = useI18n()
  const change = useSettingsChange()
  const isEnabled = useSettings(settings => settings.dealerAdblockEnabled)
  // Lives here and not in the dialog, because the button that opens it is in this component.
  const [isChoosing, setChoosing] = useState(false)
  return (
    <SettingsGroup title={t('广告屏蔽')}>
      <SettingRow label={t('启用广告屏蔽')}>
        <Switch
          ariaLabel={t('启用广告屏蔽')}
          checked={isEnabled}
          onChange={checked => change({ dealerAdblockEnabled: checked })}
        />
      </SettingRow>
      <SettingRow label={t('过滤列表')} hint={t('中文网站推荐 EasyList China + QELM 烦恼项。')}>
        <Button disabled={!isEnabled} onClick={() => setChoosing(true)}>
          {t('高级设置')}
        </Button>
      </SettingRow>
      <AdblockListsDialog isOpen={isChoosing} onClose={() => setChoosing(false)} />
    </SettingsGroup>
  )
}

/**
 * Each tick goes to the settings right away. Closing the dialog by its button or otherwise only
 * hides it and takes no tick back.
 */
function AdblockListsDialog({ isOpen, onClose }: { isOpen: boolean; onClose: () => void }) {
  const { t } = useI18n()
  const change = useSettingsChange()
  const chosen = useSettings(settings => settings.dealerAdblockLists)
  const toggle = (id: AdblockListId) => {
    // The two conditions differ for a list that is chosen and not toggled, or toggled and not
    // chosen. With `easylist` chosen and `easyprivacy` toggled, both pass; toggling `easylist`
    // instead leaves none.
    const isChosen = (list: AdblockListId) => chosen.includes(list) !== (list === id)
    // Filtering the full catalogue, and not appending to `chosen`, keeps the stored order the same
    // whatever the order of the clicks. It also means that an id missing from the catalogue is
    // dropped at the next toggle.
    const all = ADBLOCK_FILTER_LISTS.flatMap(({ lists }) => lists.map(list => list.id))
    change({ dealerAdblockLists: all.filter(isChosen) })
  }
  return (
    <Dialog
      isOpen={isOpen}
      title={t('高级广告屏蔽设置')}
      onClose={onClose}
      actions={
        <Button variant="primary" onClick={onClose}>
          {t('完成')}
        </Button>
      }
    >
      {ADBLOCK_FILTER_LISTS.map(({ label, lists }) => (
        <fieldset key={label} className="filter-lists">
          <legend>{t(label)}</legend>
          {lists.map(({ id, name, description }) => (
            <label key={id} className="filter-lists__list">
              <input type="checkbox" checked={chosen.includes(id)} onChange={() => toggle(id)} />
              <span>
                {t(name)}
                <small>{t(description)}</small>
              </span>
            </label>
          ))}
        </fieldset>
      ))}
    </Dialog>
  )
}
