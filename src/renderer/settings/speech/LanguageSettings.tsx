/*
 * Lets the user choose the spoken language and the language that translations are written in. Both
 * selects show the value held in the settings, and a choice goes back there through the shared
 * change function, so this component keeps no copy of its own. The spoken language is also passed
 * to the model status, which therefore follows the selection.
 */
import { useI18n } from '../../base/i18n'
import { useSettings, useSettingsChange } from '../../base/settings-draft/settings'
import { SpeechLanguageSelect, TargetLanguageSelect } from '../../widgets/language-selects'
import { SettingRow } from '../../widgets/SettingRow'
import { SettingsGroup } from '../../widgets/SettingsGroup'
import { SpeechModelStatus } from '../../widgets/SpeechModelStatus'
import { AsrSceneSelect } from './AsrSceneSelect'

export function LanguageSettings() {
  const { t } = useI18n()
  // Takes just the fields to replace, so changing one language leaves the other as it was.
  const change = useSettingsChange()
  const speechLanguage = useSettings(settings => settings.speechLanguage)
  const translationTargetLanguage = useSettings(settings => settings.translationTargetLanguage)
  return (
    <SettingsGroup title={t('语言')}>
      <SettingRow label={t('识别语言')} hint={t('自动检测听不准时，请选择你说的语言。')}>
        <SpeechLanguageSelect
          value={speechLanguage}
          onChange={language => change({ speechLanguage: language })}
          ariaLabel={t('识别语言')}
        />
      </SettingRow>
      <SpeechModelStatus language={speechLanguage} />
      <SettingRow label={t('翻译目标语言')} hint={t('按翻译快捷键时，译成这种语言再插入。')}>
        <TargetLanguageSelect
          value={translationTargetLanguage}
          onChange={language => change({ translationTargetLanguage: language })}
          ariaLabel={t('翻译目标语言')}
        />
      </SettingRow>
      <AsrSceneSelect />
    </SettingsGroup>
  )
}
