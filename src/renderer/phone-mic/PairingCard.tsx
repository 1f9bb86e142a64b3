import type { PhoneMicState } from '#shared/phone-mic/records'
import { useI18n } from '../base/i18n'
import { SettingsGroup } from '../widgets/SettingsGroup'
import { PairingQrCode } from './PairingQrCode'
import { usePhonePairing } from './usePhonePairing'

type PairingCardProps = Pick<PhoneMicState, 'listening' | 'runtimeError' | 'devices'>

/** Shows the code that a new phone scans. It stands there only while the phone microphone is on. */
export function PairingCard({ listening, runtimeError, devices }: PairingCardProps) {
  const { t } = useI18n()
  const pairing = usePhonePairing(listening, devices.map(({ pairedAt }) => pairedAt).join())
  const hasFailed = listening && pairing.status === 'failed'
  return (
    <section aria-label={t('添加手机')}>
      <SettingsGroup title={t('添加手机')} cardClassName="pairing-card">
        <p>{runtimeError ? t('手机麦克风暂不可用') : t('用 iPhone 上的 Nuvra 扫码。')}</p>
        {!runtimeError && (
          <div className="pairing-card__code" aria-live="polite">
            {listening && pairing.status === 'ready' ? (
              <PairingQrCode url={pairing.pairing.url} />
            ) : (
              <span>{hasFailed ? t('无法生成二维码') : t('正在准备…')}</span>
            )}
          </div>
        )}
      </SettingsGroup>
    </section>
  )
}
