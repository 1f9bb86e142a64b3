/*
 * Puts together the speech settings: language, punctuation, microphone, the writing help switch,
 * and two lists of applications. Most sections read and change their settings themselves, so
 * little is passed down. The exception is the data on installed applications, which is loaded here
 * and handed to both lists.
 */
import { useI18n } from '../../base/i18n'
import { SettingsGroup } from '../../widgets/SettingsGroup'
import { AppSettings } from './AppSettings'
import { useInstalledAppIcons, useInstalledApps } from './installed-apps'
import { LanguageSettings } from './LanguageSettings'
import { MicrophoneSettings } from './MicrophoneSettings'
import { PunctuationModeList } from './PunctuationModeList'
import { SwitchRow } from './SwitchRow'
import './SpeechTab.css'

/** Settings for how dictations are recorded, recognised and delivered. */
export function SpeechTab() {
  const { t } = useI18n()
  // Calling the hooks once gives both lists the same applications and the same loaded icons. If
  // each list called them itself, every application and icon could be requested twice.
  const applications = { installed: useInstalledApps(), icons: useInstalledAppIcons() }
  return (
    <>
      <LanguageSettings />
      <div className="speech-tab__pair">
        <PunctuationModeList />
        <MicrophoneSettings />
      </div>
      <SettingsGroup title={t('帮我写')}>
        <SwitchRow
          setting="voiceEditSelectionEnabled"
          label={t('选中文本时自动进入帮我写')}
          hint={t('按语音输入键时若已选中文字，自动改写选区；未选文字时说完按动作键起草内容。')}
        />
      </SettingsGroup>
      <AppSettings
        setting="silentMode"
        title={t('静默模式')}
        switchLabel={t('启用静默模式')}
        hint={t('在这些应用中，Nuvra 的快捷键不起作用。')}
        emptyText={t('还没有静默应用。')}
        {...applications}
      />
      <AppSettings
        setting="autoSend"
        title={t('听写后自动发送')}
        switchLabel={t('启用自动发送')}
        hint={t('在这些应用中，听写的文字插入后自动按下回车键。')}
        emptyText={t('还没有自动发送的应用。')}
        {...applications}
      />
    </>
  )
}
