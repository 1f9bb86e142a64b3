/*
 * Shows one switch that turns a debug warning of the capsule on or off. The switch keeps no state
 * of its own: a click saves the setting, and its position follows the settings snapshot.
 */
import { useI18n } from '../../base/i18n'
import { useSnapshot } from '../../base/snapshots'
import { SettingRow } from '../../widgets/SettingRow'
import { SettingsGroup } from '../../widgets/SettingsGroup'
import { Switch } from '../../widgets/Switch'
import { useDebugSettings } from '../debug-settings'

export function CapsuleSection() {
  const { t } = useI18n()
  // Needs a `DebugSettingsProvider` above, or this throws. `isSaving` is shared, so a save in
  // another section locks this switch too.
  const { saveDebugSettings, isSaving } = useDebugSettings()
  const isWarningShown = useSnapshot(({ settings }) => settings.debugShowCapsuleTargetWarning)
  return (
    <SettingsGroup title={t('胶囊（快速笔记）调试')}>
      <SettingRow
        label={t('显示「当前没有可插入目标」提醒')}
        hint={t(
          '打开后，胶囊顶部红条会在捕获到的目标不可编辑时出现；生产环境默认关闭，避免日常浏览快速笔记时干扰。',
        )}
      >
        <Switch
          ariaLabel={t('显示「当前没有可插入目标」提醒')}
          disabled={isSaving}
          checked={isWarningShown}
          onChange={isShown => void saveDebugSettings({ debugShowCapsuleTargetWarning: isShown })}
        />
      </SettingRow>
    </SettingsGroup>
  )
}
