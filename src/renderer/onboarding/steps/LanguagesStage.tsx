/*
 * Plays through one example: a spoken bubble, the key to press, and the written bubble. The spoken
 * sentence follows the speech language and the written one the translation target. Whether they
 * differ decides which key is shown and whether the spoken text loses its punctuation and
 * capitals.
 */
import { spokenLanguage } from '#shared/speech-models/records'
import { useI18n } from '../../base/i18n'
import { useSettings } from '../../base/settings-draft/settings'
import { useSnapshot } from '../../base/snapshots'
import { actionHotkeyLabel } from '../../widgets/action-hotkey-label'
import { DemoStage } from '../DemoStage'
import { welcomeKeys } from '../welcome-keys'
import { asSpoken, spokenSentence, writtenSentence } from './demo-sentences'
import './LanguagesStage.css'

/** An example of a dictation in the chosen languages: the spoken sentence and the text (or translation). */
export function LanguagesStage() {
  const { t, language } = useI18n()
  const settings = useSettings(all => all)
  const { speechLanguage, translationTargetLanguage, translationActionHotkey } = settings
  // Until the snapshot has speechModels, the setting itself is used. A value without an example
  // sentence, such as auto, then falls back to the interface language in spokenSentence.
  const expectedLanguage = useSnapshot(({ speechModels }) =>
    speechModels ? spokenLanguage(speechModels, speechLanguage) : speechLanguage,
  )
  const spoken = spokenSentence(expectedLanguage, language)
  const written = writtenSentence(translationTargetLanguage)
  // Compares the sentences, not the language codes: speech zh and target zh-Hans share one
  // sentence, so they count as untranslated although the codes differ. Speech de with target en is
  // translated.
  const isTranslated = spoken !== written
  const keys = isTranslated
    ? [translationActionHotkey ? t(actionHotkeyLabel(translationActionHotkey)) : '↑']
    : welcomeKeys(settings.hotkey || settings.hotkeySecondary, t)
  return (
    <DemoStage>
      <div className="languages-stage">
        <div className="languages-stage__bubble languages-stage__bubble--spoken">
          <header>
            {t('你说')}
            <span className="languages-stage__level">
              <i />
              <i />
              <i />
              <i />
              <i />
            </span>
          </header>
          <p>{isTranslated ? spoken : asSpoken(spoken)}</p>
        </div>
        <div className="languages-stage__action">
          {keys.map(key => (
            <kbd key={key}>{key}</kbd>
          ))}
          {isTranslated && t('翻译')}
        </div>
        <div className="languages-stage__bubble languages-stage__bubble--written">
          <header>{t('插入到光标处')}</header>
          <p dir="auto" lang={translationTargetLanguage}>
            {written}
            <span className="languages-stage__caret" />
          </p>
        </div>
      </div>
    </DemoStage>
  )
}
