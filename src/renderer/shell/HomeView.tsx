import { acceleratorLabel, SINGLE_KEY_LABELS } from '#shared/hotkeys/labels'
import type { UserSettings } from '#shared/settings/schema'
import { IS_MAC } from '../widgets/platform'
import { useI18n } from './i18n'
import './HomeView.css'

const PLATFORM = IS_MAC ? 'mac' : 'windows'

/** What to do first: which key to press, and what happens then. */
export function HomeView({ settings }: { settings: UserSettings }) {
  const { t } = useI18n()
  const hotkey = settings.hotkey || settings.hotkeySecondary
  if (!hotkey) {
    return (
      <section className="home">
        <h1>{t('还没有听写快捷键')}</h1>
        <p>{t('可以从菜单或托盘图标开始听写。')}</p>
      </section>
    )
  }
  return (
    <section className="home">
      <div className="home__keys">
        {capsOf(hotkey).map(key => (
          <kbd key={key}>{t(key)}</kbd>
        ))}
      </div>
      <h1>{t('按一下，开口说')}</h1>
      <p>{t('在任何应用里都可以。再按一下，整理好的文字就出现在光标处；也可以按住说话，松开结束。')}</p>
    </section>
  )
}

/** One cap for each key that has to be pressed. */
function capsOf(hotkey: string): string[] {
  const label = acceleratorLabel(hotkey, PLATFORM)
  if (SINGLE_KEY_LABELS[PLATFORM].has(hotkey)) return [label]
  return IS_MAC ? (label.match(/[⌘⇧⌥]|[^⌘⇧⌥]+/g) ?? []) : label.split('+')
}
