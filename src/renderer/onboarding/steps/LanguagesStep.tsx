/*
 * Lets the user choose the speech language and the translation target, and saves each choice at
 * once. Both selects show values read from the settings and write back through store, so no copy
 * is held here. The introduction names the translation key and is left out when none is set. The
 * speech model's status follows the chosen speech language.
 */
import type { UserSettings } from '#shared/settings/schema'
import { useI18n } from '../../base/i18n'
import { useSettings, useSettingsDraft } from '../../base/settings-draft/settings'
import { actionHotkeyLabel } from '../../widgets/action-hotkey-label'
import { SpeechLanguageSelect, TargetLanguageSelect } from '../../widgets/language-selects'
import { SettingsGroup } from '../../widgets/SettingsGroup'
import { SpeechModelStatus } from '../../widgets/SpeechModelStatus'
import { SetupRow } from '../SetupRow'

export function LanguagesStep() {
  const { t } = useI18n()
  const draft = useSettingsDraft()
  const { speechLanguage, translationTargetLanguage, translationActionHotkey } = useSettings(all => all)
  // Merges the change into the settings that the draft passes in, not into those of this render,
  // so the other fields keep their current values. The result isn't awaited.
  const store = (change: Partial<UserSettings>) =>
    void draft.editAndSave(settings => ({ ...settings, ...change }))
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
          <SpeechLanguageSelect
            value={speechLanguage}
            onChange={language => store({ speechLanguage: language })}
            ariaLabel={spoken}
          />
        </SetupRow>
        <SpeechModelStatus language={speechLanguage} />
        <SetupRow label={translated}>
          <TargetLanguageSelect
            value={translationTargetLanguage}
            onChange={language => store({ translationTargetLanguage: language })}
            ariaLabel={translated}
          />
        </SetupRow>
      </SettingsGroup>
    </>
  )
}
