/*
 * Draws the switch for the phone microphone and, while it is on, the choice of the microphone for
 * dictation. Below that comes either a row for blocked network access or the pairing card, never
 * both. The switch and the choice show the stored settings and write back through the settings
 * draft, while the state of the connection comes in as `phoneMic`.
 */
import type { PhoneMicState } from '#shared/phone-mic/records'
import type { PhoneMicSettings } from '#shared/settings/schema'
import { useDesktopApi } from '../base/BridgeGate'
import { useI18n } from '../base/i18n'
import { useSettings, useSettingsDraft } from '../base/settings-draft/settings'
import { useRunning } from '../base/useRunning'
import { Button } from '../widgets/Button'
import { SegmentedControl } from '../widgets/SegmentedControl'
import { SettingsGroup } from '../widgets/SettingsGroup'
import { Switch } from '../widgets/Switch'
import { PairingCard } from './PairingCard'

interface PanelProps {
  phoneMic: PhoneMicState
  hasWatches: boolean
}

export function PhoneMicSettingsPanel({ phoneMic, hasWatches }: PanelProps) {
  const { t } = useI18n()
  const { enabled, inputSource } = useSettings(settings => settings.phoneMic)
  const draft = useSettingsDraft()
  // Merges the given fields into the settings that `edit` passes in, not into those of this
  // render, so the other fields survive. For example, `change({ enabled: false })` keeps the
  // chosen `inputSource` for when the switch is turned on again.
  const change = (part: Partial<PhoneMicSettings>) =>
    draft.edit(settings => ({ ...settings, phoneMic: { ...settings.phoneMic, ...part } }))
  const isBlocked = phoneMic.lanAccessBlocked

  // The watch is offered only if `hasWatches`. `PhoneTab` also sets that when the stored source is
  // 'watch', so the selected value still has its option after the last watch is gone.
  const sources: { value: PhoneMicSettings['inputSource']; label: string }[] = [
    { value: 'auto', label: t('自动') },
    { value: 'phone', label: t('手机') },
    ...(hasWatches ? [{ value: 'watch' as const, label: t('手表') }] : []),
    { value: 'local', label: t('本机') },
  ]
  return (
    <div className="phone-mic-panel">
      <SettingsGroup title={t('手机麦克风')}>
        <div className="setting-row">
          <div className="setting-row__info">
            <span className="setting-row__label">{t('使用手机麦克风')}</span>
            <span className="setting-row__hint">{t('手机和电脑需连接同一网络。')}</span>
          </div>
          <Switch
            checked={enabled}
            onChange={enabled => change({ enabled })}
            ariaLabel={t('使用手机麦克风')}
          />
        </div>
        {enabled && (
          <div className="setting-row setting-row--col">
            <div className="setting-row__info">
              <span className="setting-row__label">{t('听写麦克风')}</span>
              <span className="setting-row__hint">
                {hasWatches ? t('自动：已连接手机或手表时优先使用。') : t('自动：手机已连接时用手机。')}
              </span>
            </div>
            <SegmentedControl
              value={inputSource}
              options={sources}
              onChange={inputSource => change({ inputSource })}
              ariaLabel={t('听写麦克风')}
            />
          </div>
        )}
        {enabled && isBlocked && <BlockedNetworkRow />}
      </SettingsGroup>
      {enabled && !isBlocked && <PairingCard {...phoneMic} />}
    </div>
  )
}

function BlockedNetworkRow() {
  const { t } = useI18n()
  const api = useDesktopApi()
  // A failed retry is swallowed, so it shows no message here. The row stays until
  // `lanAccessBlocked` turns false or the phone microphone is switched off.
  const { running, run } = useRunning<'retry'>()
  const askAgain = () => run('retry', () => api.phoneMicRetryLanAccess().catch(() => {}))
  return (
    <div className="setting-row">
      <div className="setting-row__info">
        <span className="setting-row__label">{t('未允许局域网连接')}</span>
        <span className="setting-row__hint">{t('允许后，手机才能连接这台电脑。')}</span>
      </div>
      <Button disabled={running.has('retry')} onClick={askAgain}>
        {t('重试')}
      </Button>
    </div>
  )
}
