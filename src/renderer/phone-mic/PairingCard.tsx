import { useEffect } from 'react'
import type { PhoneMicState } from '#shared/phone-mic/records'
import { useDesktopApi } from '../base/BridgeGate'
import { useI18n } from '../base/i18n'
import { useSnapshot } from '../base/snapshots'
import { useReducerStore } from '../base/useReducerStore'
import { SettingsGroup } from '../widgets/SettingsGroup'
import { PairingQrCode } from './PairingQrCode'
import { NO_PAIRING, offerPairing, type PairingState, pairingReducer } from './pairing-offer'

type PairingCardProps = Pick<PhoneMicState, 'listening' | 'runtimeError' | 'devices'>

/** Shows the QR code that pairs a new phone. The code is there only while the phone microphone is on. */
export function PairingCard({ listening, runtimeError, devices }: PairingCardProps) {
  const { t } = useI18n()
  const isDemo = useSnapshot(({ demoMode }) => demoMode.active)
  const pairing = usePhonePairing(listening && !isDemo, devices.map(({ pairedAt }) => pairedAt).join())
  const hasFailed = listening && pairing.status === 'failed'
  const obstacle = isDemo ? t('演示模式下不可用') : runtimeError && t('手机麦克风暂不可用')
  return (
    <section aria-label={t('添加手机')}>
      <SettingsGroup title={t('添加手机')} cardClassName="pairing-card">
        <p>{obstacle || t('用 iPhone 上的 Nuvra 扫码。')}</p>
        {!obstacle && (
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

/**
 * The pairing code that a phone can scan while `isActive` is true. Each pairing uses up the code, even that
 * of a phone that was paired before, so each change of `pairings` requests a new one.
 */
function usePhonePairing(isActive: boolean, pairings: string): PairingState {
  const api = useDesktopApi()
  const [state, store] = useReducerStore(() => NO_PAIRING, pairingReducer)
  // biome-ignore lint/correctness/useExhaustiveDependencies: each new pairing requests a new code
  useEffect(() => (isActive ? offerPairing(api, store) : undefined), [isActive, pairings, api, store])
  return state
}
