/*
 * Lets the user set the hotkey of each action, one row per slot in ACTION_HOTKEY_SLOTS. The slot
 * selects the icon and label from ACTION_LOOKS and, through ACTION_HOTKEY_KEYS, the setting that
 * its HotkeySetting edits. HotkeyProblems follows once, below the whole group.
 */
import { ACTION_HOTKEY_KEYS, ACTION_HOTKEY_SLOTS } from '#shared/hotkeys/action-hotkeys'
import { useI18n } from '../../base/i18n'
import { HotkeyProblems } from '../../hotkeys/HotkeyProblems'
import { HotkeySetting } from '../../hotkeys/HotkeySetting'
import { ACTION_LOOKS } from '../../widgets/action-looks'
import { SettingsGroup } from '../../widgets/SettingsGroup'
import { SetupRow } from '../SetupRow'

export function ActionsStep() {
  const { t } = useI18n()
  return (
    <>
      <p className="setup__intro">{t('说话时按其中一个键来结束。')}</p>
      <SettingsGroup>
        {ACTION_HOTKEY_SLOTS.map(action => {
          const { label, Icon } = ACTION_LOOKS[action]
          return (
            <SetupRow key={action} icon={<Icon aria-hidden />} label={t(label)}>
              <HotkeySetting name={ACTION_HOTKEY_KEYS[action]} ariaLabel={t(label)} />
            </SetupRow>
          )
        })}
      </SettingsGroup>
      <HotkeyProblems />
    </>
  )
}
