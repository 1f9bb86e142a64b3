/*
 * Lets the user pick where sites open, and shows the board of sites that belongs to that choice.
 * The two modes have separate lists in the settings, so switching the mode changes which list the
 * board reads and writes. The advertisement settings appear only for the app's own window.
 */
import type { UserSettings } from '#shared/settings/schema'
import { useI18n } from '../../base/i18n'
import { useSettings, useSettingsDraft } from '../../base/settings-draft/settings'
import { SegmentedControl } from '../../widgets/SegmentedControl'
import { SettingRow } from '../../widgets/SettingRow'
import { SettingsGroup } from '../../widgets/SettingsGroup'
import { AdblockSection } from './AdblockSection'
import { SourceBoard } from './SourceBoard'

/**
 * The settings tab of the parallel search. Where the sites open and which ones are searched is saved at once,
 * since the next search already uses it.
 */
export function DealerTab() {
  const { t } = useI18n()
  const draft = useSettingsDraft()
  const dealerOpenMode = useSettings(settings => settings.dealerOpenMode)
  // The `key` on the board mounts a new one for each mode, so remembered card places and a pending
  // focus never carry over from one list to the other.
  return (
    <>
      <SettingsGroup>
        <SettingRow label={t('打开方式')}>
          <SegmentedControl<UserSettings['dealerOpenMode']>
            ariaLabel={t('打开方式')}
            value={dealerOpenMode}
            onChange={mode => void draft.editAndSave(settings => ({ ...settings, dealerOpenMode: mode }))}
            options={[
              { value: 'nuv-window', label: t('Nuvra 窗口') },
              { value: 'browser', label: t('默认浏览器') },
            ]}
          />
        </SettingRow>
      </SettingsGroup>
      <SourceBoard
        key={dealerOpenMode}
        setting={dealerOpenMode === 'browser' ? 'dealerBrowserSources' : 'dealerSources'}
      />
      {dealerOpenMode === 'nuv-window' && <AdblockSection />}
    </>
  )
}
