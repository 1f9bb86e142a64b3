import { SPEECH_LANGUAGES, TRANSLATION_TARGET_LANGUAGES } from '#shared/languages'
import type { UserSettings } from '#shared/settings/schema'
import { useI18n } from '../../base/i18n'
import { useSettings, useSettingsDraft } from '../../base/settings-draft/settings'
import { actionHotkeyLabel } from '../../widgets/action-hotkey-label'
import { Select } from '../../widgets/Select'
import { SettingsGroup } from '../../widgets/SettingsGroup'
import { SetupRow } from '../SetupRow'

export function LanguagesStep() {
  const { t, language } = useI18n()
  const draft = useSettingsDraft()
  const { speechLanguage, translationTargetLanguage, translationActionHotkey } = useSettings(all => all)
  const store = (change: Partial<UserSettings>) => void draft.store(settings => ({ ...settings, ...change }))
  const [spoken, translated] = [t('识别语言'), t('翻译成')]
  return (
    <>
      {translationActionHotkey && (
        <p className="setup__intro">
          {t('用 {{key}} 结束听写，写下的就是译文。', { key: t(actionHotkeyLabel(translationActionHotkey)) })}
        </p>
      )}
      <SettingsGroup>
        <SetupRow label={spoken}>
          <Select
            value={speechLanguage}
            ariaLabel={spoken}
            onChange={code => store({ speechLanguage: code as UserSettings['speechLanguage'] })}
          >
            {SPEECH_LANGUAGES.map(({ code, label }) => (
              <option key={code} value={code}>
                {t(label)}
              </option>
            ))}
          </Select>
        </SetupRow>
        <SetupRow label={translated}>
          <Select
            value={translationTargetLanguage}
            ariaLabel={translated}
            onChange={code =>
              store({ translationTargetLanguage: code as UserSettings['translationTargetLanguage'] })
            }
          >
            {TRANSLATION_TARGET_LANGUAGES.map(({ code, nameZh, nameEn }) => (
              <option key={code} value={code}>
                {language === 'zh' ? nameZh : nameEn}
              </option>
            ))}
          </Select>
        </SetupRow>
      </SettingsGroup>
    </>
  )
}
