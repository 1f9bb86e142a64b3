/*
 * Connects a hotkey recorder to one entry of the settings. A pressed hotkey is first checked
 * against the draft, and an accepted one is written and saved through the same draft.
 */
import { useI18n } from '../base/i18n'
import { useSettings, useSettingsDraft } from '../base/settings-draft/settings'
import { useSnapshot } from '../base/snapshots'
import { useToast } from '../widgets/toasts'
import { HotkeyRecorder } from './HotkeyRecorder'
import { type HotkeySettingName, hotkeyRefusal, isGlobalHotkey, withHotkey } from './hotkey-change'

interface HotkeySettingProps {
  name: HotkeySettingName
  /** What the hotkey does, for screen readers. */
  ariaLabel: string
  /**
   * Defaults to true here, but to false in the recorder, so these hotkeys can be cleared unless
   * the caller forbids it.
   */
  allowEmpty?: boolean
  emptyLabel?: string
}

/** Changes one of the hotkeys in the settings at once. If a hotkey can't be used, a toast says why. */
export function HotkeySetting({ name, allowEmpty = true, ...rest }: HotkeySettingProps) {
  const { t } = useI18n()
  const toast = useToast()
  const draft = useSettingsDraft()
  const hidesTyping = useSnapshot(({ permissions }) => permissions.hidesTyping)
  const mayHave = (accelerator: string) => {
    // Reads the draft when the key is pressed, not when the component rendered. The settings must
    // be loaded by then.
    const refusal = hotkeyRefusal(draft.read()!, name, accelerator, hidesTyping)
    if (refusal) toast.show(t(refusal))
    return !refusal
  }
  return (
    <HotkeyRecorder
      value={useSettings(settings => settings[name])}
      mayHave={mayHave}
      onChange={accelerator => draft.editAndSave(settings => withHotkey(settings, name, accelerator))}
      onBlocked={(accelerator, reason) =>
        void toast.show(t('此快捷键被系统保留：{{reason}}', { reason: `${reason} (${accelerator})` }))
      }
      scope={isGlobalHotkey(name) ? 'global' : 'session-action'}
      allowEmpty={allowEmpty}
      {...rest}
    />
  )
}
