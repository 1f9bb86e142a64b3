/*
 * Shows a dialog whose content follows the updater's state in the snapshot: the release notes, the
 * download's progress or the error. `UpdateActions` picks the buttons from the same state. A click
 * only calls the desktop API; the dialog changes when a new state arrives in the snapshot. Putting
 * the update off is the one thing kept here, and it is offered only after an error.
 */
import { useState } from 'react'
import type { UpdateInfo } from '#shared/updates/records'
import { useDesktopApi } from '../base/BridgeGate'
import { useI18n } from '../base/i18n'
import { useSnapshot } from '../base/snapshots'
import { Button } from '../widgets/Button'
import { Dialog } from '../widgets/Dialog'
import { ProgressBar } from '../widgets/ProgressBar'
import { Spinner } from '../widgets/Spinner'
import { useToast } from '../widgets/toasts'
import './ForcedUpdateOverlay.css'

/**
 * Covers the window while the service no longer supports this version, so that the user has to update. When
 * the update fails, they can close the overlay to get to their texts.
 */
export function ForcedUpdateOverlay() {
  const { t } = useI18n()
  const update = useSnapshot(snapshot => snapshot.update)
  const { state, error, releaseNotes, progress } = update
  const [isPutOff, setPutOff] = useState(false)
  // Both conditions are needed: once the state leaves 'error', for example for 'checking' after a
  // retry elsewhere, the overlay returns. The flag isn't reset, so a later error hides it again
  // without another click.
  if (isPutOff && state === 'error') return null
  return (
    <Dialog
      title={t('需要更新 Nuvra')}
      actions={<UpdateActions update={update} onPutOff={() => setPutOff(true)} />}
    >
      <p>{t('此版本已停止支持，请更新后继续使用。')}</p>
      {releaseNotes && (
        <div className="forced-update__notes selectable">
          {releaseNotes.split('\n').map((line, index) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: a line is identified by its position
            <p key={index}>{line}</p>
          ))}
        </div>
      )}
      {state === 'downloading' && <DownloadProgress percent={progress} />}
      {state === 'error' && (
        <p className="forced-update__error" role="alert">
          {t(error || '更新失败')}
        </p>
      )}
    </Dialog>
  )
}

function UpdateActions({ update, onPutOff }: { update: UpdateInfo; onPutOff: () => void }) {
  const { state, downloadUrl } = update
  const api = useDesktopApi()
  const { t } = useI18n()
  const toast = useToast()
  // The click handler drops the promise, so an action that wants to tell the user about a failure
  // has to catch it itself, as the installation does.
  const action = (label: string, run: () => Promise<void>) => (
    <Button variant="primary" onClick={() => void run()}>
      {label}
    </Button>
  )
  const check = () => api.checkUpdate()

  switch (state) {
    case 'available':
      return action(t('立即更新'), () => api.downloadUpdate())
    case 'downloading':
      // There is nothing to click during the download; the dialog's body shows the progress.
      return null
    case 'downloaded':
      return action(t('重启安装'), () =>
        api.installUpdate().catch(() => void toast.show(t('保存失败，请重试。'))),
      )
    case 'checking':
      return (
        <Button variant="primary" disabled>
          <Spinner />
          {t('正在检查…')}
        </Button>
      )
    // The only state with a way out of the dialog. The manual download appears only when the
    // updater supplied an address, and a retry begins with a new check, not with the download.
    case 'error':
      return (
        <>
          <Button onClick={onPutOff}>{t('以后再说')}</Button>
          {downloadUrl && <Button onClick={() => window.open(downloadUrl)}>{t('手动下载')}</Button>}
          {action(t('重试'), check)}
        </>
      )
    // Covers the remaining states, such as 'idle' and 'up-to-date', so that the dialog still
    // offers a step.
    default:
      return action(t('检查更新'), check)
  }
}

/**
 * At 0 a text stands in for the number, as the download may not have begun. Above 0 the percentage
 * is rounded: 41.6 becomes "42%", and 0.3 becomes "0%".
 */
function DownloadProgress({ percent }: { percent: number }) {
  const { t } = useI18n()
  return (
    <div className="forced-update__progress">
      <ProgressBar max={100} value={percent} aria-label={t('正在下载更新')} />
      <span>{percent > 0 ? `${Math.round(percent)}%` : t('正在准备更新…')}</span>
    </div>
  )
}
