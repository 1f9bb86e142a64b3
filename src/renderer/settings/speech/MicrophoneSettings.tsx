/*
 * Shows the recording settings: the input device, two switches and the microphone test. The device
 * list comes from the app's snapshot and the preference from the settings, and the two are
 * combined into one device id. That id goes to both the select and the test panel, so the test
 * uses the device that is shown.
 */
import { useI18n } from '../../base/i18n'
import { useSettings, useSettingsChange } from '../../base/settings-draft/settings'
import { useSnapshot } from '../../base/snapshots'
import { Select } from '../../widgets/Select'
import { SettingRow } from '../../widgets/SettingRow'
import { SettingsGroup } from '../../widgets/SettingsGroup'
import { MicrophoneTestPanel } from './MicrophoneTestPanel'
import { SwitchRow } from './SwitchRow'

export function MicrophoneSettings() {
  const { t } = useI18n()
  const change = useSettingsChange()
  const devices = useSnapshot(snapshot => snapshot.devices)
  // This may name a device that isn't in the list, so the code below uses deviceId instead. Just
  // the select's onChange writes the preference, which is why a microphone is selected again once
  // it is plugged back in.
  const preferredDeviceId = useSettings(settings => settings.preferredDeviceId)
  // While the selected microphone is unplugged, the system's default is used and shown. The setting stays.
  const deviceId = devices.some(({ id }) => id === preferredDeviceId) ? preferredDeviceId : ''

  return (
    <SettingsGroup title={t('麦克风与录音')}>
      <SettingRow label={t('输入设备')}>
        <Select
          value={deviceId}
          onChange={value => change({ preferredDeviceId: value })}
          ariaLabel={t('输入设备')}
        >
          <option value="">{t('系统默认')}</option>
          {devices.map(({ id, name }) => (
            <option key={id} value={id}>
              {name}
            </option>
          ))}
        </Select>
      </SettingRow>
      <SwitchRow setting="muteOnRecord" label={t('录音时静音')} hint={t('避免录入系统声音。')} />
      <SwitchRow setting="recordingSoundEnabled" label={t('录音提示音')} />
      <MicrophoneTestPanel deviceId={deviceId} />
    </SettingsGroup>
  )
}
