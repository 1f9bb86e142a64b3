import { Check } from 'lucide-react'
import { useI18n } from '../../base/i18n'
import { useSnapshot } from '../../base/snapshots'
import { DemoStage } from '../DemoStage'
import { HotkeysStage } from './HotkeysStage'
import './DesktopStage.css'

/**
 * Shows how to answer GNOME's question about the remote desktop. Its button stays disabled until the user has
 * turned on a switch, which many would overlook.
 */
export function DesktopStage() {
  const { t } = useI18n()
  const hasSwitch = useSnapshot(({ permissions }) => permissions.questions?.includes('remote-desktop'))
  if (!hasSwitch) return <HotkeysStage />
  return (
    <DemoStage>
      <div className="desktop-stage">
        <header>
          <span className="desktop-stage__button">{t('取消')}</span>
          <strong>{t('远程桌面')}</strong>
          <span className="desktop-stage__button desktop-stage__button--share">{t('分享')}</span>
        </header>
        <p>
          <Check size={12} strokeWidth={3} />
          {t('记住该选择')}
        </p>
        <div className="desktop-stage__row">
          {t('允许远程交互')}
          <i className="desktop-stage__switch" />
        </div>
      </div>
    </DemoStage>
  )
}
