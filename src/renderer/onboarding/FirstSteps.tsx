import { useI18n } from '../base/i18n'
import { useSettings } from '../base/settings-draft/settings'
import { WelcomeDemo } from './WelcomeDemo'
import './FirstSteps.css'

/** What to do first: which key to press, and what happens then. */
export function FirstSteps() {
  const { t } = useI18n()
  const hasHotkey = useSettings(({ hotkey, hotkeySecondary }) => Boolean(hotkey || hotkeySecondary))
  if (!hasHotkey) {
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
    </section>
  )
}
