import { ArrowUpRight } from 'lucide-react'
import { buildSettings } from '#shared/build-settings'
import { useI18n } from '../base/i18n'
import { useSettings } from '../base/settings-draft/settings'
import { useSnapshot } from '../base/snapshots'
import { Button } from '../widgets/Button'
import { SettingRow } from '../widgets/SettingRow'
import { SettingsGroup } from '../widgets/SettingsGroup'
import { PairedDevices } from './PairedDevices'
import { PhoneMicSettingsPanel } from './PhoneMicSettingsPanel'
import './PhoneTab.css'

/** The settings tab for using a phone, or a watch paired through it, as the microphone of this computer. */
export function PhoneTab() {
  const phoneMic = useSnapshot(snapshot => snapshot.phoneMic)
  const { enabled, inputSource } = useSettings(settings => settings.phoneMic)
  const { devices } = phoneMic
  const { iphoneAppUrl } = buildSettings
  const hasWatches = inputSource === 'watch' || devices.some(({ kind }) => kind === 'watch')
  return (
    <>
      <PhoneApplication url={iphoneAppUrl} />
      {/* A phone microphone that is on can be turned off even if there is no phone application. */}
      {(iphoneAppUrl || enabled) && <PhoneMicSettingsPanel phoneMic={phoneMic} hasWatches={hasWatches} />}
      {devices.length > 0 && <PairedDevices devices={devices} hasWatches={hasWatches} />}
    </>
  )
}

/** Links to the phone application, or says that it can't be downloaded if no address is configured. */
function PhoneApplication({ url }: { url: string }) {
  const { t } = useI18n()
  return (
    <SettingsGroup>
      {url ? (
        <SettingRow label={t('用 iPhone 当这台电脑的麦克风')} hint={t('iPhone 版目前在 TestFlight 内测。')}>
          <Button onClick={() => window.open(url)}>
            {t('获取 iPhone 版')}
            <ArrowUpRight aria-hidden />
          </Button>
        </SettingRow>
      ) : (
        <SettingRow label={t('需要 iPhone 版 Nuvra')} hint={t('它目前无法下载，因此暂时还不能连接手机。')} />
      )}
    </SettingsGroup>
  )
}
