import { useI18n } from '../../base/i18n'
import { useSettings } from '../../base/settings-draft/settings'
import { actionHotkeyLabel } from '../../widgets/action-hotkey-label'
import { DemoStage } from '../DemoStage'
import { demoSentences } from './demo-sentences'
import './LanguagesStage.css'

/** Spoken in one language, written in another. */
export function LanguagesStage() {
  const { t, language } = useI18n()
  const { translationTargetLanguage, translationActionHotkey } = useSettings(settings => settings)
  const { spoken, output } = demoSentences(translationTargetLanguage, language)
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
          <p>{spoken}</p>
        </div>
        <div className="languages-stage__action">
          <kbd>{translationActionHotkey ? t(actionHotkeyLabel(translationActionHotkey)) : '↑'}</kbd>
          {t('翻译')}
        </div>
        <div className="languages-stage__bubble languages-stage__bubble--written">
          <header>{t('插入到光标处')}</header>
          <p dir="auto" lang={translationTargetLanguage}>
            {output}
            <span className="languages-stage__caret" />
          </p>
        </div>
      </div>
    </DemoStage>
  )
}
