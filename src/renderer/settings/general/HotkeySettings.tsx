import { ACTION_HOTKEY_KEYS, ACTION_HOTKEY_SLOTS } from '#shared/hotkeys/action-hotkeys'
import { useI18n } from '../../base/i18n'
import { useSnapshot } from '../../base/snapshots'
import { DesktopQuestions } from '../../hotkeys/DesktopQuestions'
import { HotkeyProblems } from '../../hotkeys/HotkeyProblems'
import { HotkeySetting } from '../../hotkeys/HotkeySetting'
import { lacksDesktopPermission } from '../../hotkeys/lacks-desktop-permission'
import { ACTION_LOOKS } from '../../widgets/action-looks'
import { SettingsGroup } from '../../widgets/SettingsGroup'
import { ShortcutCard } from './ShortcutCard'

const CARDS = 'settings-group__card--plain shortcut-cards'

/** Settings for the global hotkeys, and for the keys that end a dictation with an action like translation. */
export function HotkeySettings() {
  const { t } = useI18n()
  const [dictation, capsule] = [t('语音输入'), t('快速笔记')]
  const lacksPermission = useSnapshot(lacksDesktopPermission)
  return (
    <>
      {lacksPermission && <DesktopQuestions title={t('桌面会先问你')} />}
      <SettingsGroup title={t('全局快捷键')} cardClassName={CARDS}>
        <ShortcutCard kind="dictation" label={dictation}>
          <HotkeySetting name="hotkey" ariaLabel={dictation} />
          <HotkeySetting name="hotkeySecondary" ariaLabel={`${dictation} 2`} />
        </ShortcutCard>
        <ShortcutCard kind="capsule" label={capsule}>
          <HotkeySetting name="capsuleHotkey" ariaLabel={capsule} />
        </ShortcutCard>
      </SettingsGroup>
      <HotkeyProblems />
      <SettingsGroup
        title={t('录音中快捷动作')}
        description={t('用其中一个键结束听写，就会这样处理你说的话。')}
        cardClassName={CARDS}
      >
        {ACTION_HOTKEY_SLOTS.map(action => {
          const label = t(ACTION_LOOKS[action].label)
          return (
            <ShortcutCard key={action} kind={action} label={label}>
              <HotkeySetting name={ACTION_HOTKEY_KEYS[action]} ariaLabel={label} />
            </ShortcutCard>
          )
        })}
      </SettingsGroup>
    </>
  )
}
