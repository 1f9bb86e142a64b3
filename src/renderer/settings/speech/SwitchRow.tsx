/*
 * Connects one on/off setting to a labelled switch, reading and writing it by its key.
 */
import { useSettings, useSettingsChange } from '../../base/settings-draft/settings'
import { SettingRow } from '../../widgets/SettingRow'
import { Switch } from '../../widgets/Switch'

interface SwitchRowProps {
  /**
   * Names just settings that are on or off, since the value goes straight to the switch. Add a key
   * here before using it in a row.
   */
  setting: 'muteOnRecord' | 'recordingSoundEnabled' | 'voiceEditSelectionEnabled'
  label: string
  hint?: string
}

/** A row with a switch for a setting that is on or off. */
export function SwitchRow({ setting, label, hint }: SwitchRowProps) {
  const change = useSettingsChange()
  const checked = useSettings(settings => settings[setting])
  return (
    <SettingRow label={label} hint={hint}>
      <Switch checked={checked} onChange={isOn => change({ [setting]: isOn })} ariaLabel={label} />
    </SettingRow>
  )
}
