/*
 * Puts the agent's on/off switch, its model settings and the personalization panel on one tab. The
 * switch reads one field of the settings and writes a patch with just that field. The two panels
 * below are linked: a change of the model's source in the first calls `refresh` on the
 * personalization object that the second shows.
 */
import { useI18n } from '../../base/i18n'
import { useSettings, useSettingsChange } from '../../base/settings-draft/settings'
import { SettingRow } from '../../widgets/SettingRow'
import { SettingsGroup } from '../../widgets/SettingsGroup'
import { Switch } from '../../widgets/Switch'
import { PersonalizationPanel } from '../personalization/PersonalizationPanel'
import { usePersonalization } from '../personalization/usePersonalization'
import { AgentModelPanel } from './AgentModelPanel'

/** The settings tab of the agent: whether it is on, its language model, and what it knows about the user. */
export function NuvPlusTab() {
  const { t } = useI18n()
  const change = useSettingsChange()
  const isEnabled = useSettings(settings => settings.nuvPlusAutoEnable)
  // Called here rather than inside the panel because both panels need the same object: one calls
  // its `refresh`, the other displays it.
  const personalization = usePersonalization({ notifyLoadErrors: true })
  return (
    <>
      <SettingsGroup>
        <SettingRow label={t('启用 Nuvra Agent')}>
          <Switch
            checked={isEnabled}
            onChange={nuvPlusAutoEnable => change({ nuvPlusAutoEnable })}
            ariaLabel={t('启用 Nuvra Agent')}
          />
        </SettingRow>
      </SettingsGroup>
      <AgentModelPanel onSourceChange={personalization.refresh} />
      <PersonalizationPanel personalization={personalization} />
    </>
  )
}
