import type { UserSettings } from '#shared/settings/schema'
import { useI18n } from '../../base/i18n'
import { useSettings, useSettingsChange } from '../../base/settings-draft/settings'
import { Select } from '../../widgets/Select'
import { SettingsGroup } from '../../widgets/SettingsGroup'
import { Switch } from '../../widgets/Switch'

export function SystemSettings() {
  const { t } = useI18n()
  const change = useSettingsChange()
  const uiLanguage = useSettings(settings => settings.uiLanguage)
  const launchAtLogin = useSettings(settings => settings.launchAtLogin)

  return (
    <SettingsGroup title={t('系统')}>
      <div className="setting-row">
        <span className="setting-row__label">{t('界面语言')}</span>
        <Select
          value={uiLanguage}
          onChange={value => change({ uiLanguage: value as UserSettings['uiLanguage'] })}
          ariaLabel={t('界面语言')}
        >
          <option value="system">{t('跟随系统')}</option>
          <option value="zh">{t('中文')}</option>
          <option value="en">English</option>
        </Select>
      </div>
      <div className="setting-row">
        <span className="setting-row__label">{t('开机自动启动')}</span>
        <Switch
          checked={launchAtLogin}
          onChange={checked => change({ launchAtLogin: checked })}
          ariaLabel={t('开机自动启动')}
        />
      </div>
    </SettingsGroup>
  )
}
