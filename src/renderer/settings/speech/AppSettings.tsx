import { useSettings, useSettingsChange } from '../../base/settings-draft/settings'
import { SettingRow } from '../../widgets/SettingRow'
import { SettingsGroup } from '../../widgets/SettingsGroup'
import { Switch } from '../../widgets/Switch'
import { InstalledAppListEditor } from './InstalledAppListEditor'
import type { InstalledAppIcons, InstalledAppList } from './installed-apps'

interface AppSettingsProps {
  setting: 'silentMode' | 'autoSend'
  title: string
  switchLabel: string
  hint: string
  emptyText: string
  installed: InstalledAppList
  icons: InstalledAppIcons
}

/** A setting that applies only to the applications in a list. */
export function AppSettings({ setting, title, switchLabel, hint, ...list }: AppSettingsProps) {
  const change = useSettingsChange()
  const current = useSettings(settings => settings[setting])
  return (
    <SettingsGroup title={title}>
      <SettingRow label={switchLabel} hint={hint}>
        <Switch
          checked={current.enabled}
          onChange={enabled => change({ [setting]: { ...current, enabled } })}
          ariaLabel={switchLabel}
        />
      </SettingRow>
      <InstalledAppListEditor
        apps={current.apps}
        onChange={apps => change({ [setting]: { ...current, apps } })}
        {...list}
      />
    </SettingsGroup>
  )
}
