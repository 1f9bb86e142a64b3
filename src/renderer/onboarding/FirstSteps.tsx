import { useI18n } from '../base/i18n'
import { useSettings } from '../base/settings-draft/settings'
import { useSnapshot } from '../base/snapshots'
import { lacksDesktopPermission } from '../hotkeys/lacks-desktop-permission'
import { actionHotkeyLabel } from '../widgets/action-hotkey-label'
import { WelcomeDemo } from './WelcomeDemo'
import './FirstSteps.css'

/** Explains the first dictation to a new user: which key to press, and what happens then. */
export function FirstSteps() {
  const { t } = useI18n()
  const { hotkey, hotkeySecondary, noteActionHotkey } = useSettings(settings => settings)
  const lacksPermission = useSnapshot(lacksDesktopPermission)
  if (lacksPermission) {
    return (
      <section className="first-steps">
        <h1>{t('桌面还没有允许听写')}</h1>
        <p>{t('请在设置的「通用」里允许。')}</p>
      </section>
    )
  }
  if (!hotkey && !hotkeySecondary) {
    return (
      <section className="first-steps">
        <h1>{t('还没有听写快捷键')}</h1>
        <p>{t('可以从菜单或托盘图标开始听写。')}</p>
      </section>
    )
  }
  return (
    <section className="first-steps">
      <WelcomeDemo />
      <h1>{t('按一下，开口说')}</h1>
      <p>{t('在任何应用里都可以。再按一下，整理好的文字就出现在光标处。')}</p>
      {noteActionHotkey && (
        <p>{t('用 {{key}} 结束，就会存成一篇笔记。', { key: t(actionHotkeyLabel(noteActionHotkey)) })}</p>
      )}
    </section>
  )
}
