/*
 * Draws one button from the updater's state in the snapshot. A table gives each state its label,
 * its emphasis and, where the user can do something, its click handler. The click only calls the
 * desktop API; the button changes when the snapshot does.
 */
import type { UpdateState } from '#shared/updates/records'
import { useDesktopApi } from '../../base/BridgeGate'
import { useI18n } from '../../base/i18n'
import { useSnapshot } from '../../base/snapshots'
import { Button } from '../../widgets/Button'
import { useToast } from '../../widgets/toasts'

/** Shows the state of the updater. A click starts the next step: the check, the download or the restart. */
export function UpdateButton() {
  const api = useDesktopApi()
  const toast = useToast()
  const { t } = useI18n()
  const { state, progress } = useSnapshot(snapshot => snapshot.update)

  const check = () => void api.checkUpdate()
  // The `Record` type requires an entry for each state, so a new one doesn't compile until it is
  // added here. The table is built on every render because the labels depend on the language and
  // the progress.
  const looks: Record<UpdateState, { label: string; isNews?: boolean; onClick?: () => void }> = {
    idle: { label: t('检查更新'), onClick: check },
    checking: { label: t('检查中…') },
    'up-to-date': { label: t('已是最新'), onClick: check },
    available: { label: t('有可用更新'), isNews: true, onClick: () => void api.downloadUpdate() },
    downloading: { label: progress > 0 ? `${t('下载中')} ${Math.round(progress)}%` : t('准备中…') },
    downloaded: {
      label: t('重启更新'),
      isNews: true,
      onClick: () => void api.installUpdate().catch(() => toast.show(t('保存失败，请重试。'))),
    },
    error: { label: t('重试检查'), onClick: check },
  }
  const { label, isNews, onClick } = looks[state]
  // States without a handler, 'checking' and 'downloading', disable the button, so a running step
  // can't be started twice from here.
  return (
    <Button variant={isNews ? 'primary' : 'secondary'} disabled={!onClick} onClick={onClick}>
      {label}
    </Button>
  )
}
