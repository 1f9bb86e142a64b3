/*
 * Offers the two dictation hotkeys for editing, with their problems listed below. The main one is
 * set not to allow an empty value, while the second may be left out and then offers to add one.
 */
import { useI18n } from '../../base/i18n'
import { HotkeyProblems } from '../../hotkeys/HotkeyProblems'
import { HotkeySetting } from '../../hotkeys/HotkeySetting'
import { SettingsGroup } from '../../widgets/SettingsGroup'
import { SetupRow } from '../SetupRow'

export function HotkeysStep() {
  const { t } = useI18n()
  // Each text serves twice, as the visible row label and as the control's accessible name.
  const [first, second] = [t('语音输入'), t('备用快捷键')]
  return (
    <>
      <p className="setup__intro">{t('按一下，说话，再按一下：文字就出现在光标处。')}</p>
      <SettingsGroup>
        <SetupRow label={first}>
          <HotkeySetting name="hotkey" ariaLabel={first} allowEmpty={false} />
        </SetupRow>
        <SetupRow label={second}>
          <HotkeySetting name="hotkeySecondary" ariaLabel={second} emptyLabel={`+ ${t('添加')}`} />
        </SetupRow>
      </SettingsGroup>
      <HotkeyProblems />
    </>
  )
}
