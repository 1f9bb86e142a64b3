import type { DeviceInfo } from '#shared/account/records'
import { useI18n } from '../../base/i18n'
import type { ReducerStore } from '../../base/useReducerStore'
import { Button } from '../../widgets/Button'
import { ConfirmDialog } from '../../widgets/ConfirmDialog'
import { DeviceRow, lastSeenText, platformDisplayName } from '../../widgets/devices'
import { SettingsGroup } from '../../widgets/SettingsGroup'
import type { AccountActions } from './account-actions'
import type { AccountViewAction, AccountViewState } from './account-view-state'

interface DevicesGroupProps extends Pick<AccountViewState, 'devices' | 'deviceLogout'> {
  send: ReducerStore<AccountViewState, AccountViewAction>['send']
  actions: AccountActions
}

/** Lists the devices on which the user is signed in. */
export function DevicesGroup({ devices: load, deviceLogout, send, actions }: DevicesGroupProps) {
  const { t } = useI18n()
  const { phase, devices } = load
  const question = {
    title: t('确认下线设备'),
    consequence: t('将此设备下线？该设备会立即退出登录。'),
    confirmLabel: t('确认下线'),
  }
  return (
    <SettingsGroup
      title={t('设备')}
      action={devices && <span className="device-count">{devices.length}</span>}
    >
      {phase === 'error' && load.message && (
        <p className="setting-row device-failure" role="alert">
          {load.message}
        </p>
      )}
      {devices?.map(device => (
        <SignedInDevice
          key={device.deviceId}
          device={device}
          onSignOut={() => send({ type: 'logoutDevice.prompt', deviceId: device.deviceId })}
        />
      ))}
      {devices?.length === 0 && phase !== 'loading' && (
        <p className="setting-row setting-row__hint">{t('暂无设备信息')}</p>
      )}
      <ConfirmDialog
        question={deviceLogout.phase === 'closed' ? null : question}
        isSubmitting={deviceLogout.phase === 'submitting'}
        onConfirm={() => void actions.logoutDevice()}
        onCancel={() => send({ type: 'logoutDevice.cancel' })}
      />
    </SettingsGroup>
  )
}

function SignedInDevice({ device, onSignOut }: { device: DeviceInfo; onSignOut: () => void }) {
  const { t, dateLocale } = useI18n()
  const { name, platform, appVersion, lastSeenAt, isCurrent } = device
  const details = [appVersion && `v${appVersion}`, lastSeenAt && lastSeenText(lastSeenAt, t, dateLocale)]
  return (
    <DeviceRow
      platform={platform}
      name={
        <>
          {name || platformDisplayName(platform, t)}
          {isCurrent && <span className="device-badge">{t('当前')}</span>}
        </>
      }
      details={details.filter(Boolean).join(' · ')}
    >
      {!isCurrent && <Button onClick={onSignOut}>{t('下线此设备')}</Button>}
    </DeviceRow>
  )
}
