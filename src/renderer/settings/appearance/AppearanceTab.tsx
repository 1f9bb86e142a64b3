/*
 * Shows the appearance settings: cards for the theme of the app, and below them the picker for the
 * recording window. The chosen theme goes into the settings and comes back from there as the
 * selected card.
 */
import { useI18n } from '../../base/i18n'
import { useSettings, useSettingsChange } from '../../base/settings-draft/settings'
import { SettingsGroup } from '../../widgets/SettingsGroup'
import { HudThemePicker } from './HudThemePicker'
import { ThemeCards } from './ThemeCards'
import { ThemePreview } from './ThemePreview'

export function AppearanceTab() {
  const { t } = useI18n()
  // Gets just the field that changes, as in `{ theme: 'dark' }`.
  const change = useSettingsChange()
  // No copy is kept here, so the selected card follows the settings also when the theme is changed
  // elsewhere.
  const theme = useSettings(settings => settings.theme)
  return (
    <>
      <SettingsGroup title={t('主题')} cardClassName="settings-group__card--plain">
        <ThemeCards
          label={t('主题')}
          value={theme}
          onChoose={chosen => change({ theme: chosen })}
          cards={[
            { value: 'light', label: t('浅色'), preview: <ThemePreview theme="light" /> },
            { value: 'dark', label: t('深色'), preview: <ThemePreview theme="dark" /> },
            { value: 'system', label: t('跟随系统'), preview: <ThemePreview theme="system" /> },
          ]}
        />
      </SettingsGroup>
      <SettingsGroup title={t('录音浮窗')} cardClassName="settings-group__card--plain">
        <HudThemePicker />
      </SettingsGroup>
    </>
  )
}
