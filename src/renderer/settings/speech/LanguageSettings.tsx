import {
  SPEECH_LANGUAGES,
  type SpeechLanguage,
  TRANSLATION_TARGET_LANGUAGES,
  type TranslationTargetLanguage,
} from '#shared/languages'
import { useI18n } from '../../base/i18n'
import { useSettings, useSettingsChange } from '../../base/settings-draft/settings'
import { Select } from '../../widgets/Select'
import { SettingRow } from '../../widgets/SettingRow'
import { SettingsGroup } from '../../widgets/SettingsGroup'
import { AsrSceneSelect } from './AsrSceneSelect'

export function LanguageSettings() {
  const { t, language } = useI18n()
  const change = useSettingsChange()
  const speechLanguage = useSettings(settings => settings.speechLanguage)
  const translationTargetLanguage = useSettings(settings => settings.translationTargetLanguage)
  return (
    <SettingsGroup title={t('语言')}>
      <SettingRow label={t('识别语言')} hint={t('自动检测听不准时，请选择你说的语言。')}>
        <Select
          value={speechLanguage}
          onChange={value => change({ speechLanguage: value as SpeechLanguage })}
          ariaLabel={t('识别语言')}
        >
          {SPEECH_LANGUAGES.map(({ code, label }) => (
            <option key={code} value={code}>
              {t(label)}
            </option>
          ))}
        </Select>
      </SettingRow>
      <SettingRow label={t('翻译目标语言')} hint={t('按翻译快捷键时，译成这种语言再插入。')}>
        <Select
          value={translationTargetLanguage}
          onChange={value => change({ translationTargetLanguage: value as TranslationTargetLanguage })}
          ariaLabel={t('翻译目标语言')}
        >
          {TRANSLATION_TARGET_LANGUAGES.map(({ code, nameZh, nameEn }) => (
            <option key={code} value={code}>
              {language === 'zh' ? nameZh : nameEn}
            </option>
          ))}
        </Select>
      </SettingRow>
      <AsrSceneSelect />
    </SettingsGroup>
  )
}
