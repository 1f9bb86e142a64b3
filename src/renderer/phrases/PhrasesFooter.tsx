/*
 * Turns the synchronisation status into an icon and a line of text, next to the number of phrases
 * and a hint about dragging. The phase decides both icon and text, and only the error phase adds a
 * button to try again.
 */
import { CircleCheck, CloudOff, CloudUpload, TriangleAlert } from 'lucide-react'
import { memo, type ReactNode } from 'react'
import type { Translate } from '#shared/i18n/translate'
import { useI18n } from '../base/i18n'
import { formatTimeOfDay } from '../base/time-labels'
import { Button } from '../widgets/Button'
import { Spinner } from '../widgets/Spinner'
import type { SyncStatusView } from './sync-status'

interface PhrasesFooterProps {
  /**
   * The phrases that match the current filter and search, not all that the user has.
   */
  count: number
  isSortable: boolean
  syncStatus: SyncStatusView
  onSync: () => void
}

/** Shows the number of phrases in the list, and whether all are synchronised with the user's account. */
export function PhrasesFooter({ count, isSortable, syncStatus, onSync }: PhrasesFooterProps) {
  const { t } = useI18n()
  // The status is spread into separate props so that memoisation compares its fields: a new object
  // with equal values doesn't render `SyncStatus` again.
  return (
    <footer className="phrases-footer">
      <SyncStatus {...syncStatus} />
      {syncStatus.phase === 'error' && (
        <Button size="xs" onClick={onSync}>
          {t('重试')}
        </Button>
      )}
      <span className="phrases-footer__count" role="status">
        {t('共 {{count}} 条常用语', { count })}
      </span>
      {isSortable && <span>{t('拖动排序')}</span>}
    </footer>
  )
}

/** Memoised: formatting the time of the last synchronisation at each key in the search field is slow. */
const SyncStatus = memo(function SyncStatus(status: SyncStatusView) {
  const { t } = useI18n()
  return (
    <span className="phrases-footer__sync" data-phase={status.phase}>
      {SYNC_ICONS[status.phase]}
      {syncText(status, t)}
    </span>
  )
})

/**
 * The `Record` type requires an icon for each phase, so a new phase can't be forgotten here.
 */
const SYNC_ICONS: Record<SyncStatusView['phase'], ReactNode> = {
  syncing: <Spinner size={14} />,
  offline: <CloudOff size={14} aria-hidden />,
  error: <TriangleAlert size={14} aria-hidden />,
  pending: <CloudUpload size={14} aria-hidden />,
  synced: <CircleCheck size={14} aria-hidden />,
}

function syncText(status: SyncStatusView, t: Translate): string {
  switch (status.phase) {
    case 'syncing':
      return t('正在同步云端常用语…')
    case 'offline': {
      const { count } = status
      // With 3 changes waiting the text names the number; with 0 it says only that the computer is
      // offline.
      return count > 0 ? t('离线 · 待同步 {{count}} 项', { count }) : t('当前离线')
    }
    case 'error':
      // An empty message falls back to the general text.
      return t(status.message || '同步失败')
    case 'pending':
      return t('待同步 {{count}} 项', { count: status.count })
    case 'synced': {
      // Without a time there is nothing to parse, so the text says only that synchronisation is
      // ready.
      if (!status.at) return t('云同步已就绪')
      return t('已同步 · {{time}}', { time: formatTimeOfDay(Date.parse(status.at)) })
    }
  }
}
