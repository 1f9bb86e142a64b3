/*
 * Lists the paired phones and watches, each with its connection state and a button that removes
 * it. The list comes from the devices prop and isn't changed here: after a removal, a row goes
 * away when the parent passes a list without it. Each row keeps its own isRemoving, so removing
 * one device leaves the other buttons usable.
 */
import { useState } from 'react'
import type { Translate } from '#shared/i18n/translate'
import type { PhoneMicDeviceView } from '#shared/phone-mic/records'
import { useDesktopApi } from '../base/BridgeGate'
import { useI18n } from '../base/i18n'
import { Button } from '../widgets/Button'
import { DeviceRow, lastSeenText } from '../widgets/devices'
import { SettingsGroup } from '../widgets/SettingsGroup'

interface PairedDevicesProps {
  devices: PhoneMicDeviceView[]
  /** True when watches are in use: then icons tell phones and watches apart. */
  hasWatches: boolean
}

export function PairedDevices({ devices, hasWatches }: PairedDevicesProps) {
  const { t } = useI18n()
  return (
    <SettingsGroup title={hasWatches ? t('已配对的设备') : t('已配对的手机')}>
      {devices.map(device => (
        <PairedDevice key={device.deviceId} device={device} hasIcon={hasWatches} />
      ))}
    </SettingsGroup>
  )
}

function PairedDevice({ device, hasIcon }: { device: PhoneMicDeviceView; hasIcon: boolean }) {
  const { t, dateLocale } = useI18n()
  const api = useDesktopApi()
  const { deviceId, kind, name } = device
  const isWatch = kind === 'watch'
  const [isRemoving, setRemoving] = useState(false)
  /** Removes the paired device, unless the user refuses when the main process asks for confirmation. */
  async function remove() {
    setRemoving(true)
    // A rejection is swallowed so that the next line still runs and the button can be pressed
    // again.
    await api.phoneMicRemoveDevice({ deviceId, name }).catch(() => {})
    setRemoving(false)
  }
  return (
    <DeviceRow
      platform={hasIcon ? (isWatch ? 'watchos' : 'ios') : undefined}
      name={name || (isWatch ? t('未命名手表') : t('未命名手机'))}
      details={connectionText(device, t, dateLocale)}
    >
      <Button disabled={isRemoving} onClick={remove}>
        {t('移除')}
      </Button>
    </DeviceRow>
  )
}

/**
 * Picks the status text. A current connection comes before lastSeenAt, so a connected device never
 * shows an old time, even if it is unavailable.
 */
function connectionText(device: PhoneMicDeviceView, t: Translate, dateLocale: string): string {
  const { connected, available, lastSeenAt } = device
  if (connected) return available ? t('已连接') : t('已连接 · 暂不可用')
  // Without a lastSeenAt there is no time to show, and the text says only that the device isn't
  // connected.
  return lastSeenAt ? t('上次连接 {{time}}', { time: lastSeenText(lastSeenAt, t, dateLocale) }) : t('未连接')
}
